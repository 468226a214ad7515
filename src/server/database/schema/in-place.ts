import type { Ddl, DdlContext } from '../model/dialect.ts';
import type { FieldJson, IndexJson, TableJson } from '../model/schema.ts';
import { quote } from '../sql/names.ts';
import {
  commands,
  createForeignKey,
  dropForeignKey,
  foreignKeyName,
  quoteAll,
  standardDdl,
  tiesOf,
} from './statements.ts';

/** What products have in common that change their tables in place. */

/** The columns of a primary key never hold nulls, whatever else is said of them. */
export const isRequired = (field: FieldJson): boolean => Boolean(field.notn || field.pk);

/** The columns that leave the primary key and may hold nulls from then on. */
export const released = ({ fields }: TableJson, was: TableJson): FieldJson[] =>
  fields.filter(
    (field) => !isRequired(field) && was.fields.some(({ name, pk }) => pk && name === field.name),
  );

export const keyOf = (db: DdlContext, { fields }: TableJson): string =>
  quoteAll(
    db,
    fields.filter(({ pk }) => pk).map(({ name }) => name),
  ).join(', ');

/** A "create table" with these lines, and the primary key behind them. */
export function tableText(db: DdlContext, table: TableJson, lines: readonly string[]): string {
  const key = keyOf(db, table);
  const all = [...lines, ...(key ? [`primary key (${key})`] : [])];
  return `create table ${quote(db, table.name)} (\n  ${all.join(',\n  ')}\n)`;
}

export const isSameIndex = (index: IndexJson, was: IndexJson): boolean =>
  Boolean(index.un) === Boolean(was.un) && index.fields.join() === was.fields.join();

/** A name as databases keep it that know letter case only in quotes. */
export const folded = (db: DdlContext, name: string): string =>
  quote(db, name) === name ? name.toLowerCase() : name;

export const isRenamed = (db: DdlContext, name: string, was: string): boolean =>
  folded(db, name) !== folded(db, was);

type Changes = 'renameTable' | 'addField' | 'modifyForeignKey' | 'modifyIndex';

/** Products that can rename whatever is in a table take these, too. */
export const inPlaceDdl: Pick<Ddl, Changes> & ThisType<Ddl> = {
  /** The names of foreign keys begin with the table's. */
  renameTable(db, table, was) {
    if (!isRenamed(db, table.name, was.name)) return [];
    const name = quote(db, table.name);
    return commands(
      `alter table ${quote(db, was.name)} rename to ${name}`,
      ...(was.fks ?? []).map(
        (key) =>
          `alter table ${name} rename constraint ${quote(db, foreignKeyName(was, key))} to ${quote(db, foreignKeyName(table, key))}`,
      ),
    );
  },
  /** It comes into the primary key when that changes. */
  addField(db, table, field) {
    return standardDdl.addField.call(this as Ddl, db, table, {
      ...field,
      pk: false,
      notn: isRequired(field),
    });
  },
  modifyForeignKey(db, table, _oldTable, key, was) {
    if (tiesOf(key) !== tiesOf(was)) {
      return [...dropForeignKey(db, table, was), ...createForeignKey(db, table, key)];
    }
    const [name, old] = [foreignKeyName(table, key), foreignKeyName(table, was)];
    if (!isRenamed(db, name, old)) return [];
    return commands(
      `alter table ${quote(db, table.name)} rename constraint ${quote(db, old)} to ${quote(db, name)}`,
    );
  },
  modifyIndex(db, table, index, was) {
    if (!isSameIndex(index, was)) {
      return [...this.dropIndex(db, table, was), ...this.createIndex(db, table, index)];
    }
    if (!isRenamed(db, index.name, was.name)) return [];
    return commands(`alter index ${quote(db, was.name)} rename to ${quote(db, index.name)}`);
  },
};
