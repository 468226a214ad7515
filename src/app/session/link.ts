import { after } from '../../shared/timers.ts';
import { Document } from '../../server/documents/document.ts';
import type { ClubSession } from '../session.ts';
import { settings } from '../settings.ts';

/** A phone's way to its cloud session. */
interface Link {
  dataStore: unknown;
  serverUrl: string;
  appName: string;
  /** 1: at once, and again after every loss. */
  autoConnect: number;
  connectionTimeout: number;
  autoReconnectTimeout: number;
  connectionStatus: string;
  enabled: boolean;
  DO?: {
    cmd: { commandTimeout: number };
    onConnect(outcome: { success?: unknown }, done?: () => void): void;
    onDisconnect(done?: () => void): void;
  };
}
const linkOf = (app: ClubSession): Link => app.sync as unknown as Link;

/** Milliseconds between two tries to reach the cloud again. */
const retryAfter = 100;
/** A user who waits longer for the cloud is told so. */
const patience = 1000;

/** From now on the session's documents live in the cloud. */
export function connectToCloud(app: ClubSession): void {
  const link = linkOf(app);
  if (!link.DO) return; // this package comes without synchronization
  link.dataStore = 'DBCorvalle';
  Document.remote = true;
  link.serverUrl ||= settings.cloudUrl;
  link.appName = settings.cloudApp;
  link.autoConnect = 1;
  link.connectionTimeout = 3000;
  link.autoReconnectTimeout = retryAfter;
  link.DO.cmd.commandTimeout = 30_000;
  app.device.statusBar.overlaysWebView(true);
  link.enabled = true;
  after(patience, () => {
    if (link.connectionStatus !== 'connected' && !app.terminating) app.main.setonline(false);
  });
}

/** The user of a phone sees whether the cloud can be reached. */
export function watchLink(app: ClubSession): void {
  const link = linkOf(app);
  if (!link.DO) return;
  const told = (online: boolean | undefined, done?: () => void): void => {
    if (app.runsLocally()) {
      if (online !== undefined) app.main.setonline(online);
      link.autoReconnectTimeout = retryAfter;
    }
    done?.();
  };
  link.DO.onConnect = ({ success }, done) => told(success ? true : undefined, done);
  link.DO.onDisconnect = (done) => told(false, done);
}
