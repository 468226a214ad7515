import { isRecord } from '../../shared/record.ts';
import type { PerformanceUpdate, SyncConnectOutcome } from '../../shared/wire/sync-envelope.ts';
import { Alarm } from './alarm.ts';
import { phoneGate } from './phone-gate.ts';
import type { Sync } from './sync.ts';
import { serializeError } from './transport.ts';

/** What happened on one connection, and how long it took. Both ends tell each other what they enter. */

export type Entries = Record<string, any>;
type Side = 'client' | 'server';

export interface UpdateOptions {
  /** false is for a handler's catch-up, true for a full resynchronization; without it the entry is for the whole log. */
  full?: boolean;
  handler?: string;
  /** Whose part of the log it is. */
  side?: Side;
  className?: string;
  /** Tells the other end at once, or with others in the next turn. */
  send?: true | 'delayed';
}

/** Deeper entries, and names like these, come only from somebody who means harm. */
const deepest = 8;
const isForbidden = (name: string): boolean => name === '__proto__';

/** Characters that the cloud's log of a connection may have with what the phone tells. */
const longest = 20_000;

/** A part of the log; made anew when the other end has put something else there. */
export const inner = (owner: Entries, name: string): Entries =>
  Object.hasOwn(owner, name) && typeof owner[name] === 'object' ? owner[name] : (owner[name] = {});

/** Merges new entries into a log; times are kept as dates, and errors as they travel. */
export function applyDelta(target: Entries, delta: Entries, depth = 0): void {
  if (depth > deepest) return;
  for (const [name, value] of Object.entries(delta)) {
    if (isForbidden(name)) continue;
    if (value instanceof Error) target[name] = serializeError(value);
    else if (name.endsWith('TS') && value !== null && value !== undefined) target[name] = new Date(value);
    else if (value === null) target[name] ??= {};
    else if (typeof value === 'object') applyDelta(inner(target, name), value, depth + 1);
    else target[name] = value;
  }
}

export class PerformanceLog {
  static readonly applyDelta = applyDelta;

  readonly sync: Sync;
  updateQueue: PerformanceUpdate[] = [];
  log: Entries = {};
  private readonly later = new Alarm();

  constructor(sync: Sync) {
    this.sync = sync;
  }

  get isOn(): boolean {
    return this.sync.performanceLogEnabled;
  }
  get side(): Side {
    return this.sync.isClientProxy() ? 'client' : 'server';
  }

  // ---- Connection ----

  connectAttempt(): void {
    if (!this.isOn) return;
    const { autoReconnectAttempts = 0, autoReconnectTimeout = 0 } = this.sync;
    this.log['connectTS'] ??= new Date();
    this.log['connectAttempts'] = autoReconnectAttempts;
    this.log['connectAttemptDelay'] = autoReconnectAttempts ? autoReconnectTimeout : 0;
  }
  connected({ cancel, cancelReason, error }: SyncConnectOutcome): void {
    if (!this.isOn) return;
    const { app, topics, maxMessages } = this.sync;
    Object.assign(this.log, {
      connectedTS: new Date(),
      networkType: app.device['networkState'],
      topics,
      maxMessages,
      ...(cancel ? { connectCancel: cancel } : {}),
      ...(cancelReason ? { connectCancelReason: cancelReason } : {}),
      ...(error ? { connectError: serializeError(error), hasErrors: true } : {}),
    });
    this.update(this.log, { send: true });
  }
  hasErrors(): void {
    if (this.isOn && !this.log['hasErrors']) this.update({ hasErrors: true }, { send: 'delayed' });
  }

  // ---- Catch-up of a handler ----

  /** One side's part of a handler's catch-up; while its stored messages are loaded, the part about that. */
  getDiff(handler = '', side: Side = this.side): Entries {
    const section = inner(inner(inner(this.log, handler), 'diff'), side);
    const { loading } = section;
    return isRecord(loading) && !loading['endTS'] ? loading : section;
  }
  diffLoadingStart(handler: string): void {
    if (!this.isOn) return;
    const section = this.getDiff(handler);
    if (section['loading'] || section['startTS']) return;
    const loading = { startTS: new Date(), ...(this.isServer && { startID: this.lastSent(handler) }) };
    this.update({ loading }, { full: false, handler, send: true });
  }
  diffLoadingEnd(handler: string, error?: unknown): void {
    if (!this.isOn) return;
    const section = this.getDiff(handler);
    if (!section['loading']?.endTS && !section['endTS']) this.diffEnd(handler, error);
  }
  /** Enters the end in what is open; after the loading, in the whole catch-up. */
  diffEnd(handler: string, error?: unknown): void {
    if (error) this.hasErrors();
    const delta = {
      endTS: new Date(),
      ...(error ? { error: serializeError(error) } : {}),
      ...(this.isServer && { endID: this.lastSent(handler) }),
    };
    this.update(delta, { full: false, handler, send: true });
  }
  diffMessage(handler: string, status: 'Sent' | 'Received' | 'Acknowledged' | 'Skipped'): void {
    this.count(handler, { [`messages${status}`]: 1 });
  }
  diffQuery(handler: string, startTS: number): void {
    this.count(handler, { loadQueriesCount: 1, loadQueriesMS: Math.round(performance.now() - startTS) });
  }
  private count(handler: string, more: Record<string, number>): void {
    if (!this.isOn) return;
    const section = this.getDiff(handler);
    const delta = Object.fromEntries(
      Object.entries(more).map(([name, number]) => [name, ((section[name] as number) ?? 0) + number]),
    );
    this.update(delta, { full: false, handler, send: 'delayed' });
  }
  private get isServer(): boolean {
    return this.side === 'server';
  }
  private lastSent(handler: string): number {
    return this.sync.lastMessageSent.get(handler) ?? 1;
  }

  // ---- Both ends ----

  update(delta: Entries, given: UpdateOptions): void {
    if (!this.isOn) return;
    const options = given.full === false ? { side: this.side, ...given } : given;
    const target = options.full === false ? this.getDiff(options.handler, options.side) : this.log;
    if (delta !== target) applyDelta(target, delta);
    if (options.send) this.sendUpdate(delta, options);
  }
  sendUpdate(delta: Entries, { send, ...options }: UpdateOptions): void {
    this.updateQueue.push({ delta, options: { ...options } });
    this.sendUpdates(send === 'delayed');
  }
  sendUpdates(delayed?: boolean): void {
    if (delayed) {
      if (!this.later.isSet) this.later.set(0, () => this.sendUpdates());
      return;
    }
    this.later.stop();
    if (this.updateQueue.length) this.sync.sendToProxy('perfLog', this.updateQueue.splice(0));
  }
}

/** Enters what the other end tells. */
export function receivePerformance(sync: Sync, updates: readonly PerformanceUpdate[]): void {
  if (!sync.performanceLogEnabled) return;
  if (!sync.isClientProxy()) {
    if (!phoneGate.hears(sync.app, 'perfLog')) return;
    if (JSON.stringify([sync.perfLog.log, updates]).length > longest) return;
  }
  for (const { delta, options } of updates) {
    const { send: _, ...told } = options as UpdateOptions;
    const { handler } = told;
    const plugin = sync.pluginOf({ class: handler }) as { perfLog?: PerformanceLog } | undefined;
    if (handler && !plugin) continue;
    if (told.side !== undefined && told.side !== 'client' && told.side !== 'server') continue;
    (plugin?.perfLog ?? sync.perfLog).update(delta, told);
  }
}
