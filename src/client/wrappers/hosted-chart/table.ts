import type { RowReset, RowValues } from '../../../shared/wire/row-data.ts';
import { dateOf } from '../../ui/dates.ts';

/** Rows as the hosted library takes them. Pure. */

const dates = new Set(['da', 'ti', 'dt']);

/** A row whose dates are dates. */
export function cellsOf(
  { columns, schema }: Pick<RowReset, 'columns' | 'schema'>,
  row: RowValues,
): unknown[] {
  return row.map((value, at) => {
    const datatype = (schema?.[columns[at]!] as { dt?: string } | undefined)?.dt;
    return datatype && dates.has(datatype) ? (dateOf(value, datatype) ?? null) : value;
  });
}

/** The library takes the labels of the columns as the first row. */
export const tableOf = (reset: RowReset, names: readonly (string | undefined)[] = []): unknown[][] => [
  reset.columns.map((name, at) => names[at] ?? name),
  ...reset.data.map((row) => cellsOf(reset, row)),
];
