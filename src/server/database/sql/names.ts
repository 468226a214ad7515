import type { SqlContext } from '../model/dialect.ts';

const plain = /^\w*$/;

/** Writes a name of a table, column or alias; only names that need quotes get them. */
export function quote(db: SqlContext, name: string | undefined): string {
  if (!name) return '';
  const { dialect } = db;
  const needed =
    !plain.test(name) ||
    dialect.keywords.has(name.toUpperCase()) ||
    (db.caseSensitive === true && dialect.foldsCase?.(name) === true);
  if (!needed) return name;
  refuseNul(name);
  if (dialect.quoteName) return dialect.quoteName(name);
  const mark = dialect.quoteChar;
  return mark + name.replaceAll(mark, mark + mark) + mark;
}

/** The name of the sequence that numbers a column, where the product has one for it; all are physical names. */
export const sequenceOf = (table: string, field: string): string => `${table}_${field}`;

/** A NUL ends the text on its way to some databases: what stands behind it would be lost. */
export function refuseNul(text: string): void {
  if (text.includes('\0')) throw new Error('A text with a NUL character cannot be written into SQL');
}

/** A text in single quotes, as standard SQL has it. */
export function quoteString(text: string): string {
  refuseNul(text);
  return `'${text.replaceAll("'", "''")}'`;
}
