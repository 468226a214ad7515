import type { Session } from '../../server/core/session/session.ts';
import { traceLine } from '../../server/diagnostics/trace/console-capture.ts';
import { ItemTypeMap } from '../../server/diagnostics/trace/types.ts';

/** Writes a line to the session's debug trace, or without one to the console. */
export function writeLine(app: Session, ...values: unknown[]): void {
  traceLine(console.log, ItemTypeMap.LOG, [{ tag: 'dtt', app }, ...values]);
}
