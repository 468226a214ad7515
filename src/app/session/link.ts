import { wait, type Waiting } from '../../shared/coroutine.ts';
import { after } from '../../shared/timers.ts';
import { Document } from '../../server/documents/document.ts';
import { Sync } from '../../server/sync/sync.ts';
import { LinkFailure } from '../../server/sync/sync-cmd.ts';
import type { ClubSession } from '../session.ts';
import { settings } from '../settings.ts';
import { storedLogin } from './credentials.ts';
import { leave } from './login.ts';

/** A phone's way to its cloud session. A package without synchronization has none. */
const linkOf = ({ sync }: ClubSession): Sync | undefined => (sync instanceof Sync ? sync : undefined);

/** Milliseconds between two tries to reach the cloud again. */
const retryAfter = 100;
/** Milliseconds after which a user who waits for the cloud is told so. */
const silentWait = 1000;

/** A command that has ended so many connections without an answer is what ends them, as one that is too large does. */
const mostCuts = 5;

/** From now on the session's documents live in the cloud. */
export function connectToCloud(app: ClubSession): void {
  const link = linkOf(app);
  if (!link) return;
  link.dataStore = 'DBCorvalle';
  Document.remote = true;
  link.serverUrl = app.getParameter('syncServerUrl') || link.serverUrl || settings.cloudUrl;
  link.appName ||= settings.cloudApp;
  link.autoConnect = Sync.autoConnectTypes.alwaysConnected;
  link.connectionTimeout = 3000;
  link.autoReconnectTimeout = retryAfter;
  link.DO.commandTimeout = 30_000;
  app.device.statusBar.overlaysWebView(true);
  link.DO.onCommandSending = (send) => sendThroughCuts(app, link, send);
  link.enabled = true;
  after(silentWait, () => {
    if (link.connectionStatus !== 'connected' && !app.terminating) app.main.setonline(false);
  });
}

/** Who waits for the cloud, by session. */
const waiting = new WeakMap<ClubSession, (() => void)[]>();

function* awaitConnection(app: ClubSession, link: Sync): Waiting<void> {
  if (link.connectionStatus === 'connected') return;
  yield* wait<void>((resume) => void waiting.set(app, [...(waiting.get(app) ?? []), resume]));
}

/**
 * Whatever a phone asks of the cloud, it gets an answer. When a connection ends before that, nobody knows whether the thing was
 * done, so it is asked for again over the next one: the cloud recognizes what it has done already, and the member sees what is.
 */
function* sendThroughCuts(app: ClubSession, link: Sync, send: () => Waiting<unknown>): Waiting<unknown> {
  for (let cuts = 1; ; cuts++) {
    yield* awaitConnection(app, link);
    const connection = link.sessid;
    try {
      return yield* send();
    } catch (error) {
      // Over a connection that stands the cloud only takes too long.
      if (!(error instanceof LinkFailure) || link.sessid === connection || cuts === mostCuts) throw error;
    }
  }
}

/**
 * The user of a phone sees whether the cloud can be reached. Each connection is a new session there, so the phone shows its
 * login at each.
 */
export function watchLink(app: ClubSession): void {
  const link = linkOf(app);
  if (!link) return;
  link.beforeConnect = ({ connectOptions }) => {
    const { email, token } = storedLogin(app) ?? {};
    Object.assign(connectOptions, { email, token });
  };
  const retrySoon = (): void => {
    if (app.runsLocally()) link.autoReconnectTimeout = retryAfter;
  };
  link.DO.onConnect = (outcome) => {
    const { success, entered } = outcome;
    outcome['skip'] = true; // phones keep no documents of the club
    retrySoon();
    if (!success || !app.runsLocally()) return;
    app.main.setonline(true);
    // The login has ended elsewhere, as with a new password: the cloud would refuse whatever the member does.
    if (app.Utente && !entered) leave(app);
    const goOn = waiting.get(app) ?? [];
    waiting.delete(app);
    for (const resume of goOn) resume();
  };
  link.DO.onDisconnect = () => {
    retrySoon();
    if (app.runsLocally()) app.main.setonline(false);
  };
}
