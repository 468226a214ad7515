import { setOff } from '../../../shared/trigger.ts';
import { kindOf } from '../kind.ts';
import { processServices } from '../services.ts';
import type { Session } from '../session/session.ts';
import type { View } from '../ui/view.ts';
import { state } from './state.ts';
import { guarded } from './turns.ts';

/** Removes a session from the process; an id that is not there does nothing. */
export function deleteSession(sid: string): void {
  const session = state.sessionMap[sid];
  if (!session) return;
  processServices.updateTraceIndex(session, { end: new Date() });
  delete state.sessionMap[sid];
  // A screen that has refused its end, or something that code has made without one, would go on and keep the whole session.
  for (const object of Object.values(session.eleMap)) {
    const kind = kindOf(object);
    if (kind === 'view') guarded(session, () => (object as View).release());
    if (kind === 'timer' || kind === 'pubsub')
      guarded(session, () => (object as unknown as { close(): void }).close());
  }
}

/**
 * Does the same for every session; one that fails does not keep it from the others. What comes of it there is not laid to the
 * event of one session that has set it off.
 */
export function everySession(action: (session: Session) => void): void {
  setOff(undefined, () => {
    for (const session of Object.values(state.sessionMap)) guarded(session, () => action(session));
  });
}
