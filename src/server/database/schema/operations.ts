import { prepare } from '../../../shared/waiting-methods.ts';
import type { Waiting } from '../../../shared/coroutine.ts';
import { Database } from '../database.ts';
import type { DataType } from '../model/datatypes.ts';
import type { Row } from '../model/query.ts';
import type { SchemaJson, SqlCommand } from '../model/schema.ts';
import { columnOf } from '../sql/rows.ts';
import {
  datatypeNamed,
  importedField,
  importedForeignKeys,
  type CatalogOptions,
  type ImportedField,
  type ImportedForeignKey,
  type ImportedSchema,
  type ImportedTable,
  type SchemaListing,
  type TableOptions,
} from './catalog.ts';
import { changes } from './changes.ts';
import { schemaDriverOf } from './driver.ts';
import { planUpdate } from './plan.ts';
import { readStoredSchema, resetSchema, updateSchema } from './update.ts';

/** The operations of a database object that change and read schemas. Importing this file adds them. */
const operations = {
  ...changes,

  *updateSchema(this: Database): Waiting<void> {
    yield* updateSchema(this);
  },
  /** Has the physical database made where the product can. */
  *createDb(this: Database): Waiting<void> {
    const { createDatabase } = schemaDriverOf(this);
    if (createDatabase) yield* createDatabase(this);
  },
  *getActualSchema(this: Database): Waiting<SchemaJson> {
    return yield* readStoredSchema(this);
  },
  /** Adds to the list what turns the old schema into the new one. */
  updateDatabase(this: Database, list: SqlCommand[], next: SchemaJson, previous: SchemaJson): void {
    list.push(...planUpdate(this, schemaDriverOf(this).ddl, next, previous));
  },
  saveZSchema(this: Database, list: SqlCommand[], schema: SchemaJson): void {
    list.push(...schemaDriverOf(this).ddl.storeSchema(this, schema, this.zSchemaExists === true));
  },
  *resetSchema(this: Database): Waiting<void> {
    yield* resetSchema(this);
  },
  convertDataType(this: Database, native: string): DataType | undefined {
    return datatypeNamed(this, native);
  },

  *listSchema(this: Database, options?: CatalogOptions): Waiting<SchemaListing> {
    const tables = yield* this.listTables(options);
    const views = yield* this.listViews(options);
    return { ...(tables.length ? { tables } : {}), ...(views.length ? { views } : {}) };
  },
  *listTables(this: Database, options?: CatalogOptions): Waiting<string[]> {
    return namesIn(yield* read(this, schemaDriverOf(this).catalog.tables, options?.schema));
  },
  *listViews(this: Database, options?: CatalogOptions): Waiting<string[]> {
    return namesIn(yield* read(this, schemaDriverOf(this).catalog.views, options?.schema));
  },

  *importSchema(this: Database, options?: CatalogOptions): Waiting<ImportedSchema> {
    const tables = yield* this.importTables(options);
    const views = yield* this.importViews(options);
    return { ...(tables.length ? { tables } : {}), ...(views.length ? { views } : {}) };
  },
  /** Takes the names off the given list, the last one first. */
  *importTables(this: Database, options?: CatalogOptions): Waiting<ImportedTable[]> {
    const { schema, tables = [] } = options ?? {};
    const imported: ImportedTable[] = [];
    while (tables.length) imported.push(yield* this.importTable({ schema, table: tables.pop()! }));
    return imported;
  },
  *importViews(this: Database, options?: CatalogOptions): Waiting<ImportedTable[]> {
    const { schema, views = [] } = options ?? {};
    const imported: ImportedTable[] = [];
    while (views.length) imported.push(yield* this.importView({ schema, view: views.pop()! }));
    return imported;
  },
  *importTable(this: Database, options: TableOptions): Waiting<ImportedTable> {
    const fields = yield* this.importTableFields(options);
    const fks = yield* this.importTableFKs(options);
    const indexes = yield* this.importTableIndexes(options);
    return {
      name: options.table,
      ...(fields.length ? { fields } : {}),
      ...(fks.length ? { fks } : {}),
      ...(indexes.length ? { indexes } : {}),
    };
  },
  *importView(
    this: Database,
    { schema, view }: { schema?: string | undefined; view: string },
  ): Waiting<ImportedTable> {
    const fields = yield* this.importViewFields({ schema, view });
    return { name: view, ...(fields.length ? { fields } : {}) };
  },
  *importTableFields(this: Database, { schema, table }: TableOptions): Waiting<ImportedField[]> {
    const { catalog } = schemaDriverOf(this);
    const rows = yield* read(this, catalog.fields, schema, table);
    const fields = rows.map((row) => importedField(this, row));
    catalog.adapt?.(fields);
    return fields;
  },
  *importViewFields(
    this: Database,
    { schema, view }: { schema?: string | undefined; view: string },
  ): Waiting<ImportedField[]> {
    return yield* this.importTableFields({ schema, table: view });
  },
  *importTableFKs(this: Database, { schema, table }: TableOptions): Waiting<ImportedForeignKey[]> {
    return importedForeignKeys(yield* read(this, schemaDriverOf(this).catalog.foreignKeys, schema, table));
  },
  *importTableIndexes(this: Database, { schema, table }: TableOptions): Waiting<{ name: string }[]> {
    const rows = yield* read(this, schemaDriverOf(this).catalog.indexes, schema, table);
    return namesIn(rows).map((name) => ({ name }));
  },
};

/** Runs a read of the catalogue, which a product may lack. */
function* read(
  db: Database,
  text: string | undefined,
  schema = db.defaultSchema,
  table = '',
): Generator<unknown, Row[], any> {
  if (!text) return [];
  const parameters: string[] = [];
  const sql = text.replace(/@(\d)/g, (_, place: string) =>
    db.dialect.placeholder(parameters.push(place === '1' ? schema : table)),
  );
  return (yield* db.executeSQL(sql, true, parameters)).rows;
}

const namesIn = (rows: readonly Row[]): string[] => rows.map((row) => String(columnOf(row, 'name')));

type SchemaOperations = typeof operations;

declare module '../database.ts' {
  interface Database extends SchemaOperations {
    /** Table z_schema was found. */
    zSchemaExists?: boolean;
  }
}

prepare(operations, ({ app }: Database) => app?.id);
for (const [name, property] of Object.entries(Object.getOwnPropertyDescriptors(operations))) {
  Object.defineProperty(Database.prototype, name, { ...property, enumerable: false });
}
