/** The datatypes that every column, field, parameter and value speaks in, and between which a session's locale converts. */

export const DataTypes = {
  /** Whole number. */
  INT: 'i',
  /** Whole number that the database gives on insert. */
  AUTOINCR: 'ai',
  FLOAT: 'f',
  /** Number with a fixed count of decimals. */
  DECIMAL: 'd',
  VARCHAR: 'vc',
  CHAR: 'c',
  BOOL: 'b',
  DATE: 'da',
  TIME: 'ti',
  DATETIME: 'dt',
  /** Long text. */
  CLOB: 'cl',
  UUID: 'id',
  BLOB: 'bl',
  JSON: 'j',
} as const;

export type DataType = (typeof DataTypes)[keyof typeof DataTypes];

export const DataTypeClasses = {
  NUMBER: 'n',
  DATETIME: 'dt',
  STRING: 's',
  BLOB: 'bl',
  BOOL: 'b',
  JSON: 'j',
} as const;

export type DataTypeClass = (typeof DataTypeClasses)[keyof typeof DataTypeClasses];

const classes: ReadonlyMap<unknown, DataTypeClass> = new Map<DataType, DataTypeClass>([
  ['d', 'n'],
  ['f', 'n'],
  ['i', 'n'],
  ['ai', 'n'],
  ['da', 'dt'],
  ['ti', 'dt'],
  ['dt', 'dt'],
  ['c', 's'],
  ['vc', 's'],
  ['cl', 's'],
  ['id', 's'],
  ['bl', 'bl'],
  ['b', 'b'],
  ['j', 'j'],
]);

/** The class of a datatype; codes of no datatype have none. */
export const classDT = (code: string | undefined): DataTypeClass | undefined => classes.get(code);
