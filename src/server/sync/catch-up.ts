import { breathe, run, wait, type Waiting } from '../../shared/coroutine.ts';
import { nextTurn } from '../../shared/next-turn.ts';
import type { SyncContents } from '../../shared/wire/sync-envelope.ts';
import { messageTypes } from '../../shared/wire/sync-envelope.ts';
import type { SyncMessage } from '../../shared/wire/sync-message.ts';
import { log } from '../core/process/log.ts';
import type { Database } from '../database/database.ts';
import type { MessageFilter } from '../database/sync/store.ts';
import { Alarm, Retry } from './alarm.ts';
import type { Sync } from './sync.ts';
import { ask } from './connection-events.ts';
import { topicsMatches } from './topics.ts';

/**
 * Stored messages on their way to the other end of the link. They leave from the store alone, in the order of their numbers,
 * each once in a connection: whoever stores one only says that there is more. So none is passed by that was numbered early
 * and committed late, and no change overtakes an older one.
 */

/** The cloud tells a phone how far it is when nothing has followed for so many milliseconds. */
const quiet = 200;
/** Milliseconds until either end looks again after its database has failed. */
const pause = { first: 1000, longest: 10_000 };

/** How far one handler's stored messages have gone in this connection. */
export class Course {
  /** The last one that was sent or passed over. On the cloud there is none until the phone has said what it has. */
  last: number | undefined;
  running = false;
  /** More was stored while they were being sent. */
  again = false;
  /** On the phone: those that the cloud has not confirmed, by `uid`. */
  readonly unconfirmed = new Map<string, SyncMessage>();
  goOn: (() => void) | undefined;
  /** On the cloud: when to tell the phone how far it is. */
  readonly mark = new Alarm();
  /** When to send again. */
  readonly retry = new Retry(pause.first, pause.longest);
  /** On the phone: when to ask again for what others have sent to the app. */
  readonly question = new Retry(pause.first, pause.longest);

  end(): void {
    this.mark.stop();
    this.retry.stop();
    this.question.stop();
    this.goOn?.();
  }
}

function begin(sync: Sync, handler: string, last?: number): Course {
  sync.courses.get(handler)?.end();
  const course = new Course();
  course.last = last;
  sync.courses.set(handler, course);
  return course;
}

/** The connection has ended. */
export function forget(sync: Sync): void {
  const courses = [...sync.courses.values()];
  sync.courses.clear();
  for (const course of courses) course.end();
}

/** Nobody waits for this; what fails comes again, at the latest with the next connection. */
export function follow(handler: string, work: Waiting<void>): void {
  run(work, (_, error) => {
    if (error) log('WARN', `Stored messages: ${String(error)}`, 'Sync.onProxyMessage', { handler });
  });
}

export function storeOf(sync: Sync, handler: string): Database {
  const store = sync.getHandlerDataStore(handler);
  if (!store) throw new Error('dataStore undefined');
  return store;
}

/** For a look at what others may know: a plugin's own database object would also show what its open transaction holds. */
export function readerOf(sync: Sync, handler: string): Database {
  const store = storeOf(sync, handler);
  const { dataStore: common } = sync;
  return common && common.schema.name === store.schema.name ? common : store;
}

// ---- Sending ----

/** Sends what is stored and was not sent yet. False when that goes on already, or when the link has ended before. */
export function* sendStored(sync: Sync, handler: string): Waiting<boolean> {
  if (sync.isClientProxy()) sync.checkConnection();
  const store = readerOf(sync, handler);
  if (sync.connectionStatus !== 'connected') return false;
  const course = sync.courses.get(handler) ?? begin(sync, handler, 1);
  if (course.running) {
    course.again = true;
    return false;
  }
  const { perfLog } = sync;
  const plugin = sync.pluginOf({ class: handler });
  course.running = true;
  course.mark.stop(); // a phone that is told so forgets which of its own changes are still to come back
  perfLog.diffLoadingStart(handler);
  let failure: unknown;
  try {
    do {
      course.again = false;
      const end = yield* store.syncSettledId(handler, course.last ?? 1);
      // Until its own changes are answered, a phone takes them for newer than what comes. So what is done of them comes first.
      if (sync.isServer) yield* plugin?.settled() ?? [];
      while (isPresent(sync, handler, course) && (course.last ?? 1) < end) {
        yield* sendSome(sync, handler, course, store, end);
      }
      if (!isPresent(sync, handler, course)) return false;
    } while (course.again);
  } catch (error) {
    failure = error;
    throw error;
  } finally {
    course.running = false;
    perfLog.diffLoadingEnd(handler, failure);
  }
  course.retry.reset();
  if (plugin) plugin.paused = false;
  if (sync.isServer) markLater(sync, handler, course);
  return true;
}

const isPresent = (sync: Sync, handler: string, course: Course): boolean =>
  sync.courses.get(handler) === course && sync.connectionStatus === 'connected';

function* sendSome(
  sync: Sync,
  handler: string,
  course: Course,
  store: Database,
  end: number,
): Generator<unknown, void, any> {
  const { maxMessages } = sync;
  const start = performance.now();
  const messages = yield* load(store, handler, {
    top: maxMessages,
    fromId: (course.last ?? 1) + 1,
    toId: end,
    ...(sync.isServer ? { topics: sync.topics } : {}),
  });
  sync.perfLog.diffQuery(handler, start);
  for (const [i, message] of messages.entries()) {
    if (i) yield* breathe();
    if (!sync.isServer) yield* room(sync, handler, course);
    if (!isPresent(sync, handler, course)) return;
    if (sync.isServer) yield* sendToPhone(sync, handler, message);
    else sendToCloud(sync, course, message);
    course.last = message.id!;
  }
  if (messages.length < maxMessages) course.last = end;
}

export function* load(store: Database, handler: string, filter: MessageFilter): Waiting<SyncMessage[]> {
  const rows = yield* store.syncLoadMessages(handler, filter);
  return rows.map((row) => {
    const given = Object.entries(row).filter(([, value]) => value !== null && value !== undefined);
    return { ...(Object.fromEntries(given) as SyncMessage), ...(handler ? { class: handler } : {}) };
  });
}

/** No more messages are under way to the cloud than one load brings: it has to store them all. Ends with the connection, too. */
function* room(sync: Sync, handler: string, course: Course): Generator<unknown, void, any> {
  while (course.unconfirmed.size >= sync.maxMessages && isPresent(sync, handler, course)) {
    yield* wait<void>((resume) => {
      course.goOn = () => {
        course.goOn = undefined; // several may be confirmed in one turn
        nextTurn(() => resume());
      };
    });
  }
}

function sendToCloud(sync: Sync, course: Course, message: SyncMessage): void {
  course.unconfirmed.set(message.uid!, message);
  sync.sendToProxy(messageTypes.msg, { ...message, ack: true });
  sync.perfLog.diffMessage(message.class ?? '', 'Sent');
}

function* sendToPhone(sync: Sync, handler: string, message: SyncMessage): Generator<unknown, void, any> {
  const options = { match: topicsMatches(message.topics, sync.topics) };
  yield* filter(sync, message, options);
  // The app hears of its own messages when it makes them. Documents come back: the order of all changes is the cloud's.
  const isForPhone = options.match && (handler !== '' || message.sender !== sync.senderId);
  if (isForPhone) sync.sendToProxy(messageTypes.msg, message);
  sync.perfLog.diffMessage(handler, isForPhone ? 'Sent' : 'Skipped');
}

/** Lets the hook of the message's plugin, or the app's, decide who gets it. */
export function* filter(sync: Sync, message: SyncMessage, options: { match: boolean }): Waiting<void> {
  const plugin = sync.pluginOf(message);
  yield* ask(plugin ?? sync, plugin ? 'fireOnMessageFiltering' : 'onMessageFiltering', message, options);
}

/** Something was stored that the other end of the link may need. */
export function more(sync: Sync, handler: string): void {
  const course = sync.courses.get(handler);
  if (sync.isServer && course?.last === undefined) return; // it comes when the phone has said what it has
  if (course?.running) course.again = true;
  // In a turn of its own: the caller may still be inside a transaction.
  else nextTurn(() => send(sync, handler));
}

function send(sync: Sync, handler: string): void {
  run(sendStored(sync, handler), (_, error) => {
    if (!error) return;
    log('WARN', `Stored messages could not be sent: ${String(error)}`, 'Sync.sendStoredMessages', {
      handler,
    });
    sync.courses.get(handler)?.retry.again(() => send(sync, handler));
  });
}

// ---- On the phone ----

/** The cloud has a message. */
export function* confirmed(sync: Sync, uid: string): Waiting<void> {
  for (const [handler, course] of sync.courses) {
    const message = course.unconfirmed.get(uid);
    if (!message) continue;
    course.unconfirmed.delete(uid);
    course.goOn?.();
    const plugin = sync.pluginOf(message);
    plugin?.onConfirmed(message);
    // What the cloud has made of it may have come just before. A phone that ends before it has dealt with that asks again.
    yield* plugin?.settled() ?? [];
    yield* storeOf(sync, handler).syncDeleteMessages(handler, { uid });
    sync.perfLog.diffMessage(handler, 'Acknowledged');
    return;
  }
}

export function* lastSynchronization(
  sync: Sync,
  handler: string,
): Waiting<{ id: unknown; ts: Date | null | undefined }> {
  const rows = yield* load(storeOf(sync, handler), handler, { fromId: 1, toId: 1 });
  if (rows.length !== 1) throw new Error('message with id = 1 not found');
  return { id: rows[0]!.body, ts: rows[0]!.ts };
}

export function* requestStored(sync: Sync, handler: string): Waiting<void> {
  const { id: from, ts } = yield* lastSynchronization(sync, handler);
  sync.sendToProxy(messageTypes.sync, { from, ts, class: handler });
}

/** Everything up to that message has come. It counts when it has been dealt with, so that a phone that ends gets the rest. */
export function* arrived(sync: Sync, { class: handler, lastId }: SyncContents['syncEnd']): Waiting<void> {
  const plugin = sync.pluginOf({ class: handler });
  if (!plugin || (yield* plugin.settled())) yield* sync.setSynchronized(handler, lastId);
}

/** The channel's own messages, when the link stands. A phone whose store is taken by another window goes on without them. */
export function* catchUp(sync: Sync): Waiting<void> {
  if (!sync.dataStore) return;
  const course = sync.courses.get('') ?? begin(sync, '', 1);
  try {
    yield* sync.deleteExpiredMessages('');
    more(sync, '');
    yield* sync.requestStoredMessages('');
  } catch (error) {
    course.question.again(() => follow('', catchUp(sync)));
    throw error;
  }
}

// ---- On the cloud ----

/** The phone says what it has: the rest follows, and from then on whatever is stored. */
export function* sendFrom(sync: Sync, { class: handler, from }: SyncContents['sync']): Waiting<void> {
  const plugin = sync.pluginOf({ class: handler });
  if (!sync.getHandlerDataStore(handler)) return; // so nothing was ever stored
  const course = begin(sync, handler, from ?? 1);
  try {
    yield* sync.deleteExpiredMessages(handler);
    yield* plugin ? plugin.sendStoredMessages() : sync.sendStoredMessages('');
  } catch (error) {
    if (!sync.serviceDisabled) course.retry.again(() => send(sync, handler));
    throw error;
  }
}

function markLater(sync: Sync, handler: string, course: Course): void {
  course.mark.set(quiet, () => {
    sync.sendToProxy(messageTypes.syncEnd, { class: handler, lastId: course.last });
  });
}

export function* setSynchronized(sync: Sync, handler: string, lastId: unknown): Waiting<void> {
  if (sync.isClientProxy()) {
    const store = storeOf(sync, handler);
    yield* store.syncUpdateMessage(handler, { id: 1, body: lastId, ts: new Date() });
    sync.pluginOf({ class: handler })?.onSynchronized(lastId);
    return;
  }
  const course = sync.courses.get(handler);
  if (typeof lastId !== 'number' || !lastId || course?.last === undefined || course.last > lastId) return;
  course.last = lastId;
  markLater(sync, handler, course);
}
