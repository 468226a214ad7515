import { classDT, type DataType } from '../model/datatypes.ts';
import type { ResultColumn, SqlContext, SqlResult } from '../model/dialect.ts';
import type { Row, RowSchema } from '../model/query.ts';
import type { SessionLocale } from '../model/session.ts';

/** Values on their way out of a database. */

type Reader = (value: unknown) => unknown;

const validOrNull = (date: Date): Date | null => (Number.isNaN(date.getTime()) ? null : date);

/** The same few days and times come again and again in a result, and reading one in a zone is slow. */
const zoned = new Map<string, number>();

function inZone(locale: SessionLocale, text: string): Date | null {
  const key = `${locale.timeZone} ${text}`;
  let ms = zoned.get(key);
  if (ms === undefined) {
    ms = locale.moment(text).toDate().getTime();
    if (zoned.size === 2000) zoned.clear();
    zoned.set(key, ms);
  }
  return validOrNull(new Date(ms));
}

const pad = (value: number, width = 2): string => String(value).padStart(width, '0');
const clock = (hours: number, minutes: number, seconds: number, ms: number): string =>
  `1970-01-01T${pad(hours)}:${pad(minutes)}:${pad(seconds)}.${pad(ms, 3)}`;

/** A day or a time of day as the text of its reading on the clock, without a zone. */
function readingOf(value: unknown, datatype: 'da' | 'ti', inSession: boolean): string {
  if (value instanceof Date) {
    return datatype === 'ti'
      ? clock(value.getHours(), value.getMinutes(), value.getSeconds(), value.getMilliseconds())
      : `${pad(value.getFullYear(), 4)}-${pad(value.getMonth() + 1)}-${pad(value.getDate())}`;
  }
  const text = String(value);
  if (datatype === 'da') return text.slice(0, 10);
  if (text.startsWith('1970-01-01 ')) return text.replace(' ', 'T');
  if (!text.startsWith('1970-01-01T')) return `1970-01-01T${text}`;
  const date = new Date(text);
  if (!inSession || Number.isNaN(date.getTime())) return text;
  return clock(date.getUTCHours(), date.getUTCMinutes(), date.getUTCSeconds(), date.getUTCMilliseconds());
}

/** A text without a zone is a time where the process is; a bare day would be read in UTC. */
const inProcess = (text: string): Date | null =>
  validOrNull(new Date(text.length === 10 ? `${text}T00:00` : text.replace(' ', 'T')));

/** A point in time from a database that keeps them in UTC, without saying so in the text. */
export function readInUTC(value: unknown): Date | null {
  if (value instanceof Date) return new Date(value); // it may be changed in place, and others may read the same result
  const text = String(value)
    .replace(' ', 'T')
    .replace(/T.*[+-]\d\d$/, '$&:00');
  return validOrNull(new Date(/T.*(Z|[+-]\d\d:?\d\d)$/.test(text) ? text : `${text.slice(0, 23)}Z`));
}

function dateReader(locale: SessionLocale | undefined, datatype: DataType): Reader {
  // Dates can be changed in place, and others may read the same result.
  if (datatype === 'dt')
    return (value) => (value instanceof Date ? new Date(value) : inProcess(String(value)));
  const kind = datatype as 'da' | 'ti';
  if (locale) return (value) => inZone(locale, readingOf(value, kind, true));
  return (value) => (value instanceof Date ? value : inProcess(readingOf(value, kind, false)));
}

const isFalse = (value: unknown): boolean => value === 0 || value === '0' || value === 'false';

/** How values of a datatype come out of this database; nothing when they stay as they are. */
function readerOf(db: SqlContext, datatype: DataType | undefined): Reader | undefined {
  const own = datatype && db.dialect.readers?.[datatype];
  if (own) return own;
  switch (classDT(datatype)) {
    case 'dt':
      return dateReader(db.app?.locale, datatype!);
    case 'n':
      if (datatype === 'i')
        return (value) => (typeof value === 'number' ? value : Number.parseInt(String(value), 10));
      return (value) => (typeof value === 'number' ? value : Number.parseFloat(String(value)));
    case 'b':
      return (value) => (typeof value === 'boolean' ? value : !isFalse(value));
    case 's':
      return (value) => (typeof value === 'string' ? value : String(value));
    case 'j':
      return (value) => JSON.parse(String(value)) as unknown;
  }
  return undefined;
}

/** A value read from a database as the rest of the system uses it. */
export function convertValue(db: SqlContext, value: unknown, datatype?: DataType): unknown {
  if (value === null || value === undefined) return null;
  const read = readerOf(db, datatype);
  return read ? read(value) : value;
}

/** The name under which a row holds a column: databases change the letter case of names. */
function keyIn(row: Row, name: string): string | undefined {
  const lower = name.toLowerCase();
  if (Object.hasOwn(row, lower)) return lower;
  if (Object.hasOwn(row, name)) return name;
  return Object.keys(row).find((key) => key.toLowerCase() === lower);
}

/** A column of a raw row, whatever letter case the database gave its name. */
export function columnOf(row: Row | undefined, name: string): unknown {
  const key = row && keyIn(row, name);
  return key === undefined ? undefined : row![key];
}

interface RowReader {
  /** Sessions that share a result have zones of their own. */
  db: SqlContext;
  columns: RowSchema['columns'];
  steps: { name: string; key: string; read: Reader | undefined }[];
}

/** What was found out at the first row of a result serves all others. */
const rowReaders = new WeakMap<SqlResult, RowReader>();

function rowReaderOf(db: SqlContext, result: SqlResult, schema: RowSchema): RowReader {
  let reader = rowReaders.get(result);
  if (reader?.columns !== schema.columns || reader.db !== db) {
    const first = result.rows[0] ?? {};
    const steps: RowReader['steps'] = [];
    for (const [name, { datatype }] of Object.entries(schema.columns)) {
      const key = keyIn(first, name);
      if (key === undefined) continue;
      if (key !== name && Object.hasOwn(schema.columns, key)) continue; // it belongs to that column
      steps.push({ name, key, read: readerOf(db, datatype) });
    }
    reader = { db, columns: schema.columns, steps };
    rowReaders.set(result, reader);
  }
  return reader;
}

/** One row of a result: as the client gave it, or with a schema its columns in their datatypes. */
export function getRow(db: SqlContext, result: SqlResult, position: number, schema?: RowSchema | null): Row {
  const raw = result.rows[position]!;
  if (!schema) return raw;
  const row: Row = {};
  for (const { name, key, read } of rowReaderOf(db, result, schema).steps) {
    const value = raw[key];
    if (value === undefined) continue;
    row[name] = value === null || !read ? value : read(value);
  }
  return row;
}

function datatypeOf(value: unknown): DataType | undefined {
  if (typeof value === 'string') return 'vc';
  if (typeof value === 'boolean') return 'b';
  if (typeof value === 'number') return Number.isInteger(value) ? 'i' : 'f';
  return value instanceof Date ? 'dt' : undefined;
}

/** The columns of a result whose client does not tell them: their datatypes are guessed from the values. */
export function guessColumns(rows: readonly Row[]): ResultColumn[] {
  const columns: ResultColumn[] = Object.keys(rows[0] ?? {}).map((name) => ({ name }));
  let open = columns;
  for (const row of rows) {
    for (const column of open) column.datatype = datatypeOf(row[column.name]) ?? column.datatype;
    open = open.filter(({ datatype }) => datatype === undefined || datatype === 'i');
    if (!open.length) break;
  }
  return columns;
}
