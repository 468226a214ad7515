import type { RowDataUpdate, RowValues } from '../../shared/wire/row-data.ts';

/** Applies an update of a data map to the list of rows that a widget keeps. */
export function applyRows(rows: RowValues[], update: RowDataUpdate): RowValues[] {
  if ('columns' in update) return [...update.data];
  if (!('pos' in update)) return [...rows, update.data];
  const { pos } = update;
  const changed = 'data' in update ? [update.data] : [];
  return [...rows.slice(0, pos), ...changed, ...rows.slice(pos + 1)];
}
