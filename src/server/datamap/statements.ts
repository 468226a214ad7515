import { DataTypes } from '../core/locale/datatypes.ts';
import type { Database } from '../database/database.ts';
import type {
  AssignmentToken,
  DeleteQuery,
  InsertQuery,
  QueryToken,
  UpdateQuery,
  ValueToken,
} from '../database/model/query.ts';
import type { DataColumn } from './columns.ts';
import type { DataRow } from './row.ts';

/**
 * The statements that save a row. Only columns of the query's first table are written, and every value travels as a
 * parameter.
 */

const masterColumns = (row: DataRow): DataColumn[] =>
  Object.values(row.getSchema()?.columns ?? {}).filter((column) => column.isMaster());

function tableOf({ datamap }: DataRow): string {
  const query = datamap?.query;
  const table = typeof query === 'object' && query?.type === 's' ? query.from?.[0]?.expr : undefined;
  if (!table) throw new Error('The query of the data map names no table into which rows can be saved');
  return table;
}

const parameter = ({ datatype }: DataColumn, value: unknown): ValueToken => ({
  value,
  asPar: true,
  ...(datatype ? { dt: datatype } : {}),
});

const assignment = (row: DataRow, column: DataColumn): AssignmentToken => ({
  field: column.name,
  ...parameter(column, row.getColumn(column.name)),
});

/** What the database rounds would not be found again with all its digits. */
export function takeStoredValues(row: DataRow, store: Database): void {
  for (const { name } of masterColumns(row)) {
    const value = row.getColumn(name) as unknown;
    const stored = store.asStored(tableOf(row), name, value);
    if (stored !== value) row.setValue(name, stored);
  }
}

export function insertOf(row: DataRow): InsertQuery | null {
  const columns = masterColumns(row);
  const select = columns
    .filter(({ name }) => row.getColumn(name) !== undefined)
    .map((column) => assignment(row, column));
  if (!select.length) return null;
  const counter = columns.findLast(({ datatype }) => datatype === DataTypes.AUTOINCR);
  return {
    type: 'i',
    table: tableOf(row),
    ...(row.datamap?.upsert ? { upsert: true } : {}),
    ...(counter ? { counter: counter.name } : {}),
    select,
  };
}

export function updateOf(row: DataRow): UpdateQuery | null {
  const changed = masterColumns(row).filter(({ name }) => Object.hasOwn(row.originalValues ?? {}, name));
  if (!changed.length) return null;
  const select = changed.map((column) => assignment(row, column));
  return { type: 'u', table: tableOf(row), select, where: conditions(row) };
}

export const deleteOf = (row: DataRow): DeleteQuery => ({
  type: 'd',
  table: tableOf(row),
  where: conditions(row),
});

/** Finds the row by its key as it was loaded; with optimistic locking only as long as nobody else has changed it. */
function conditions(row: DataRow): QueryToken[] {
  const locking = row.datamap?.optimisticLocking;
  const compared = masterColumns(row).filter((column) => column.pk || (locking && column.isComparable()));
  if (!compared.length) {
    throw new Error(`A changed row of ${tableOf(row)} can't be found again: the query reads no key column`);
  }
  return compared.map((column) => {
    const field: ValueToken = { expr: column.name, from: '' };
    const value = row.getOriginalValue(column.name) as unknown;
    if (value === null || value === undefined) return { expr: 'is null', p: [field] };
    return { expr: '=', p: [field, parameter(column, value)] };
  });
}
