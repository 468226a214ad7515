import { wait, type Waiting } from '../../../shared/coroutine.ts';
import { generateUID24 } from '../../../shared/ids.ts';
import { after } from '../../../shared/timers.ts';
import { host, isOffline } from '../host.ts';
import { publish } from '../namespace.ts';
import type { Session } from '../session/session.ts';
import { state } from './state.ts';

/** How long the host may take to say whether a session runs. */
const patience = 10_000;

/** Named sessions without a client. The host owns their names; this is how the app starts, stops and finds them. */
export class SessionManager {
  /** Who waits for the host's answer to "running", by callback id. */
  static callbacks: Record<string, (response: { running?: boolean }) => void> = Object.create(null);

  /** True when the start was asked, false when the session runs already, nothing where there are no such sessions. */
  static *startServerSession(app: Session, name: string, request?: unknown): Waiting<boolean | undefined> {
    if (!available(app)) return undefined;
    const running = yield* isRunning(app, name);
    if (running === undefined) return undefined;
    if (running) {
      app.dttobj.addWarning('', 'A server session with the same name is already running');
      return false;
    }
    host.send({ type: 'serverSession', cnt: { cmd: 'start', name, request } });
    return true;
  }

  /** True when the stop was asked, false when no such session runs, nothing where there are no such sessions. */
  static *stopServerSession(app: Session, name: string): Waiting<boolean | undefined> {
    if (!available(app)) return undefined;
    const running = yield* isRunning(app, name);
    if (running === undefined) return undefined;
    if (!running) {
      app.dttobj.addWarning('', "Server session isn't running");
      return false;
    }
    host.send({ type: 'serverSession', cnt: { cmd: 'stop', name } });
    return true;
  }

  static *runningServerSession(app: Session, name: string): Waiting<boolean | undefined> {
    return available(app) ? yield* isRunning(app, name) : undefined;
  }
}
publish('SessionManager', SessionManager);

function available(app: Session): boolean {
  const where = isOffline()
    ? 'in offline app'
    : state.parentType === 'ide'
      ? 'in app launched by IDE'
      : undefined;
  if (where) app.dttobj.addWarning('', `Server sessions not supported ${where}`);
  return !where;
}

/** Takes the host's answer to "running". */
export function serverSessionCB(response?: { cbId: string; running?: boolean }): void {
  const { cbId = '' } = response ?? {};
  const waiting = SessionManager.callbacks[cbId];
  delete SessionManager.callbacks[cbId];
  waiting?.(response!);
}

/** Asks the host. No answer counts as "not available", so that nobody waits for ever. */
function* isRunning(app: Session, name: string): Generator<unknown, boolean | undefined, any> {
  return yield* wait<boolean | undefined>((resume) => {
    const cbId = generateUID24();
    const timer = after(patience, () => {
      delete SessionManager.callbacks[cbId];
      resume();
    });
    SessionManager.callbacks[cbId] = ({ running }) => {
      timer.stop();
      resume(Boolean(running));
    };
    host.send({ type: 'serverSession', cnt: { cmd: 'running', name, cbId, sid: app.id } });
  });
}
