import type { Session } from '../core/session/session.ts';

/** What the older synchronization records in the session's debug trace. */

type Parameters = Readonly<Record<string, unknown>>;

function record(app: Session, type: 'i' | 'x', operation: string, parameters: Parameters): unknown {
  const item = app.dttobj.addItem('', type, `SyncVessany.${operation}`);
  addTo(app, item, parameters);
  return item;
}

export function addTo({ dttobj }: Session, item: unknown, parameters: Parameters): void {
  for (const [name, value] of Object.entries(parameters)) dttobj.addItemParam(name, value, item);
}

export const info = (app: Session, operation: string, parameters: Parameters): unknown =>
  record(app, 'i', operation, parameters);
export const exception = (app: Session, operation: string, parameters: Parameters): unknown =>
  record(app, 'x', operation, parameters);

/** Makes an exception of an item, if it was recorded. */
export function turnIntoException(app: Session, item: unknown, parameters: Parameters): void {
  if (item) (item as { type?: string }).type = 'x';
  addTo(app, item, parameters);
}
