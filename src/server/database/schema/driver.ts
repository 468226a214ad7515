import type { Waiting } from '../../../shared/coroutine.ts';
import type { Database } from '../database.ts';
import type { Ddl, Dialect } from '../model/dialect.ts';
import type { Catalog } from './catalog.ts';

/** How a database product's schemas are changed and read. */
export interface SchemaDriver {
  readonly ddl: Ddl;
  readonly catalog: Catalog;
  /** Has the physical database made where it is missing. */
  createDatabase?(this: void, db: Database): Waiting<void>;
}

const drivers = new Map<Dialect, SchemaDriver>();

export function addSchemaDriver(dialect: Dialect, driver: SchemaDriver): void {
  drivers.set(dialect, driver);
}

export function schemaDriverOf(db: Database): SchemaDriver {
  const driver = drivers.get(db.dialect);
  if (!driver)
    throw new Error(`Nobody has handed in how the schema of database ${db.schema.name} is changed`);
  return driver;
}
