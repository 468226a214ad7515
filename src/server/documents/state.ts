/** What the flags of a document mean. */

export interface StateFlags {
  readonly inserted: boolean;
  readonly updated: boolean;
  readonly deleted: boolean;
  readonly loaded: boolean;
}

export type SaveAction = 'insert' | 'update' | 'delete' | 'none';

/** What a save has to do for a document. What was never loaded is in no table, so nothing is changed or deleted there. */
export function saveAction({ inserted, updated, deleted, loaded }: StateFlags): SaveAction {
  if (deleted) return inserted || !loaded ? 'none' : 'delete';
  if (inserted) return 'insert';
  return updated && loaded ? 'update' : 'none';
}

/** A document that was inserted and deleted again has never existed. */
export const isChanged = ({ inserted, updated, deleted }: Omit<StateFlags, 'loaded'>): boolean =>
  inserted ? !deleted : updated || deleted;
