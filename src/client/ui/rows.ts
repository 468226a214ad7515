import type { RowDataUpdate, RowValues } from '../../shared/wire/row-data.ts';

/** Applies an update of a data map to the list of rows that a widget keeps. */
export function applyRows(rows: RowValues[], update: RowDataUpdate): RowValues[] {
  if ('columns' in update) return [...update.data];
  if (!('pos' in update)) return [...rows, update.data];
  const { pos } = update;
  const changed = 'data' in update ? [update.data] : [];
  return [...rows.slice(0, pos), ...changed, ...rows.slice(pos + 1)];
}

/**
 * The same for charts, which may be bound without their first column: the cells that a shorter row lacks in front stay as they
 * were, or are empty in a new row.
 */
export function applyWholeRows(rows: RowValues[], update: RowDataUpdate, length: number): RowValues[] {
  if ('columns' in update || !('data' in update)) return applyRows(rows, update);
  const old = 'pos' in update ? rows[update.pos] : undefined;
  const missing = Array.from(
    { length: Math.max(length - update.data.length, 0) },
    (_, at) => old?.[at] ?? '',
  );
  return applyRows(rows, { ...update, data: [...missing, ...update.data] });
}
