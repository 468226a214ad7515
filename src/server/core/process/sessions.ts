import { processServices } from '../services.ts';
import { state } from './state.ts';

/** Removes a session from the process; an id that is not there does nothing. */
export function deleteSession(sid: string): void {
  const session = state.sessionMap[sid];
  if (!session) return;
  processServices.updateTraceIndex(session, { end: new Date() });
  delete state.sessionMap[sid];
}
