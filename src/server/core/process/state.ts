import { App } from '../namespace.ts';
import type { FileSystem } from '../services.ts';
import type { Session } from '../session/session.ts';
import type { Translations } from '../text/translate.ts';
import type { InstallableDatabase } from './install.ts';

/**
 * The process-wide state, one set a process. It lives on `App` itself, since the app's own code, host pages and the
 * build write some of it there.
 */
export interface ProcessState {
  /** Every live session by its id. */
  sessionMap: Record<string, Session>;
  /** Who owns the process: the design environment, or the host to which strangers connect. Unset in a page. */
  parentType?: 'ide' | 'master';
  /** The host runs the app for whoever designs or tests it. */
  design?: boolean | undefined;
  id?: string;
  name?: string;
  serverUrl?: string;
  fs?: FileSystem;
  params?: Record<string, string>;
  /** The build's own record; its absence means that the app did not load to its end. */
  info?: BuildInfo;
  username?: string;
  defaultConString?: string;
  remoteDBurls?: Record<string, string>;
  logger?: Logger;
  phDeviceConnected?: unknown;
  uncaughtException?: string;
  uncaughtExceptionHandler?: (options: ExceptionOptions) => void;
  /** The session whose request is being handled; null between requests. */
  session: Session | null;
  databaseList?: string[];
  /** The databases of the last update, by class name: how the answer to "cdb" finds its database. */
  dbToInstall?: Record<string, InstallableDatabase>;
  i18m?: Translations;
  acsString?: string;
}

export interface BuildInfo {
  buildVersion?: string;
  buildName?: string;
  date?: string;
  id?: string;
  appName?: string;
  workerIdx?: number;
  launcherID?: string;
  launcherName?: string;
}

export interface ExceptionOptions {
  exception: unknown;
  terminate?: boolean;
}

export type LogLevel = 'DEBUG' | 'INFO' | 'WARN' | 'ERROR';

export interface Logger {
  log(level: LogLevel, message: string, sender: string | undefined, data: Record<string, unknown>): void;
}

export const state = App as unknown as ProcessState;
state.sessionMap = Object.create(null) as Record<string, Session>;
state.session = null;

/** True where browsers of strangers reach the sessions, so that nothing a client says is taken on trust. */
export const strangersConnect = (): boolean => state.parentType === 'master' && !state.design;
