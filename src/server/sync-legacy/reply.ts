import { isRecord } from '../../shared/record.ts';
import { DataTypes, type DataType } from '../core/locale/datatypes.ts';
import type { Row } from '../database/model/query.ts';
import { dateForms, stringToValue } from './values.ts';

/** The JSON that the server of the older synchronization answers. What is no record where one is due is left out. */

/** The part of an answer that belongs to the kind of request; nothing when it is not there. */
export function partOf(answer: unknown, name: 'ss' | 'qry'): Row | undefined {
  const part = isRecord(answer) ? answer[name] : undefined;
  return isRecord(part) ? part : undefined;
}

/** The server writes a list of one as its entry alone. */
export const recordsIn = (value: unknown): Row[] => [value].flat().filter(isRecord);

export const numberIn = (value: unknown): number | undefined => {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
};

/** A text or a number as text; null when it is missing. */
export const textIn = (value: unknown): string | null =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : null;

/** What the server says of its own save of a document. */
export const serverFault = { none: 0, notSaved: 1, notSent: 2 } as const;
export const faultOf = (variation: Row): number => numberIn(variation['ss_err']) ?? serverFault.none;

// ---- Answers to queries ----

const columnTypes: Readonly<Record<number, DataType>> = {
  1: DataTypes.INT,
  2: DataTypes.FLOAT,
  3: DataTypes.DECIMAL,
  4: DataTypes.DECIMAL,
  5: DataTypes.VARCHAR,
  6: DataTypes.DATE,
  7: DataTypes.TIME,
  8: DataTypes.DATETIME,
  10: DataTypes.BLOB,
};

export interface QueryTable {
  columns: { name: string; datatype: DataType | undefined }[];
  rows: Row[];
}

export function tableOf({ MD, Rows }: Row): QueryTable {
  if (!isRecord(MD)) return { columns: [], rows: [] };
  const columns = recordsIn(MD['Column']).map(({ Name, Type }) => ({
    name: textIn(Name) ?? '',
    datatype: columnTypes[numberIn(Type) ?? 0],
  }));
  const rows = recordsIn(isRecord(Rows) ? Rows['Row'] : undefined).map((cells) =>
    Object.fromEntries(
      columns.map(({ name, datatype }, i) => [
        name,
        stringToValue(cells[`c${i + 1}`], datatype, dateForms.query),
      ]),
    ),
  );
  return { columns, rows };
}
