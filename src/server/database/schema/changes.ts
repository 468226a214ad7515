import type { Database } from '../database.ts';
import type { Ddl } from '../model/dialect.ts';
import type {
  FieldJson,
  FieldType,
  ForeignKeyJson,
  IndexJson,
  SqlCommand,
  TableJson,
} from '../model/schema.ts';
import { schemaDriverOf } from './driver.ts';
import { appendChange, fillNulls, foreignKeyActions, foreignKeyName } from './statements.ts';

const ddlOf = (db: Database): Ddl => schemaDriverOf(db).ddl;

/**
 * The single changes of a schema as operations of a database object, for code that changes a table by itself. A schema
 * update doesn't come by here: `plan.ts` asks the same `Ddl` for all its statements. Each operation appends its
 * statements to a list; false says that the table has to be built anew instead.
 */
export const changes = {
  /** Gives the table as it then stands. */
  createTable(this: Database, list: SqlCommand[], table: TableJson): TableJson {
    const { name, fields, fks } = table;
    list.push(...ddlOf(this).createTable(this, table));
    return { name, fields, ...(fks && ddlOf(this).createsForeignKeys ? { fks } : {}) };
  },
  renameTable(this: Database, list: SqlCommand[], table: TableJson, was: TableJson): boolean {
    return appendChange(list, ddlOf(this).renameTable(this, table, was));
  },
  dropTable(this: Database, list: SqlCommand[], table: TableJson): boolean {
    return appendChange(list, ddlOf(this).dropTable(this, table));
  },
  /** The foreign keys that refer to the table have to go before. */
  recreatePK(this: Database, list: SqlCommand[], table: TableJson, was: TableJson): void {
    list.push(...ddlOf(this).changePrimaryKey(this, table, was));
  },

  createField(this: Database, list: SqlCommand[], table: TableJson, field: FieldJson): boolean {
    return appendChange(list, ddlOf(this).addField(this, table, field));
  },
  modifyField(
    this: Database,
    list: SqlCommand[],
    table: TableJson,
    field: FieldJson,
    was: FieldJson,
  ): boolean {
    return appendChange(list, ddlOf(this).modifyField(this, table, field, was));
  },
  dropField(this: Database, list: SqlCommand[], table: TableJson, field: FieldJson): boolean {
    return appendChange(list, ddlOf(this).dropField(this, table, field));
  },
  updateRequiredField(this: Database, list: SqlCommand[], table: TableJson, field: FieldJson): void {
    list.push(...fillNulls(this, table, field));
  },
  getFieldDef(this: Database, field: FieldJson): string {
    return ddlOf(this).fieldDefinition(this, field);
  },
  getDataType(this: Database, field: FieldType): string {
    return ddlOf(this).dataType(this, field);
  },

  createFK(this: Database, list: SqlCommand[], table: TableJson, key: ForeignKeyJson): boolean {
    return appendChange(list, ddlOf(this).createForeignKey(this, table, key));
  },
  modifyFK(
    this: Database,
    list: SqlCommand[],
    table: TableJson,
    oldTable: TableJson,
    key: ForeignKeyJson,
    was: ForeignKeyJson,
  ): boolean {
    return appendChange(list, ddlOf(this).modifyForeignKey(this, table, oldTable, key, was));
  },
  dropFK(this: Database, list: SqlCommand[], table: TableJson, key: ForeignKeyJson): boolean {
    return appendChange(list, ddlOf(this).dropForeignKey(this, table, key));
  },
  getFKName: foreignKeyName,
  getFKActions(this: Database, key: ForeignKeyJson): string {
    return foreignKeyActions(this, key);
  },

  createIndex(this: Database, list: SqlCommand[], table: TableJson, index: IndexJson): boolean {
    return appendChange(list, ddlOf(this).createIndex(this, table, index));
  },
  modifyIndex(
    this: Database,
    list: SqlCommand[],
    table: TableJson,
    index: IndexJson,
    was: IndexJson,
  ): boolean {
    return appendChange(list, ddlOf(this).modifyIndex(this, table, index, was));
  },
  dropIndex(this: Database, list: SqlCommand[], table: TableJson, index: IndexJson): boolean {
    return appendChange(list, ddlOf(this).dropIndex(this, table, index));
  },
};
