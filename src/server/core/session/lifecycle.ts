import { after } from '../../../shared/timers.ts';
import type { TerminateOptions } from '../../../shared/wire/parent-message.ts';
import { host, isOffline } from '../host.ts';
import { kindOf } from '../kind.ts';
import { deleteSession } from '../process/sessions.ts';
import { SessionManager } from '../process/server-sessions.ts';
import { state } from '../process/state.ts';
import { processServices } from '../services.ts';
import type { Session } from './session.ts';

/** How long the parent waits with the deletion, so that the clients still get their "terminate". */
const farewell = 100;

export function terminate(session: Session, options?: TerminateOptions): void {
  if (session.terminating) return;
  const left = { ...options };
  const hasClients = !session.sync.isServerProxy() && !session.isServerSession();
  if (hasClients) {
    if (left.msg) session.alert(left.msg);
    if (left.timeout) {
      session.killTimer = after(left.timeout, () => session.terminate(left.force ? { force: true } : {}));
      return;
    }
  }
  const allowed = session.onTerminate();
  if (!left.force && allowed === false) return;

  session.terminating = true;
  for (const view of [...session.views]) view.close();
  for (const instance of Object.values(session.defaultInstance)) {
    if (kindOf(instance) === 'database') (instance as { closeConnection(): void }).closeConnection();
  }
  if (hasClients) session.sendCommands([{ id: 'terminate', cnt: {} }]);
  if (!isOffline()) after(farewell, () => askForDeletion(session));
  session.analytics.terminate();
}

function askForDeletion(session: Session): void {
  if (state.parentType === 'master') host.send({ type: 'delses', sid: session.id });
  else if (session.sync.isServerProxy()) deleteSession(session.id);
  else host.send({ type: 'closeApp' });
}

/** Starts the measuring of silence anew; without a time that the app has set, nothing ends. */
export function armTimeout(session: Session, ms: number | undefined): void {
  session.sessionTimeoutTimer?.stop();
  session.sessionTimeoutTimer = undefined;
  if (!session.runningSession || !ms) return;
  session.sessionTimeoutTimer = after(ms, () => session.terminate({ force: true }));
}

export function reportName(session: Session, name: string | undefined): void {
  session.toMaster({ type: 'sespar', sid: session.id, cnt: { sessionName: name ?? '' } });
  if (state.parentType === 'master') processServices.updateTraceIndex(session, { sessionName: name });
}

export function sendResponse(
  session: Session,
  code: number,
  text?: unknown,
  options?: { headers?: Record<string, string> },
): void {
  session.toParent({ type: 'rest', sid: session.id, code, text, options: options ?? {} });
  if (!session.runningSession) {
    session.dttobj.endRequest();
    if (state.parentType === 'ide') host.exit(1);
    else session.terminate({ force: true });
  } else if (state.parentType === 'ide') session.dttobj.endRequest();
}

export function answerRunningQuery(response: { cbId: string; running: boolean }): void {
  const waiting = SessionManager.callbacks[response.cbId];
  delete SessionManager.callbacks[response.cbId];
  waiting?.(response);
}
