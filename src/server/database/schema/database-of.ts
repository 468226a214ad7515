import { getClassByName } from '../../core/namespace.ts';
import { state } from '../../core/process/state.ts';
import { Database } from '../database.ts';
import type { DatabaseSession } from '../model/session.ts';
import type { SchemaJson } from '../model/schema.ts';
import './operations.ts';

const loadedDriver = (): typeof Database =>
  (getClassByName('Postgres') ?? getClassByName('SQLite') ?? Database) as typeof Database;

/**
 * An app's database, to be published under the schema's name. The app process has loaded the one driver, a page with both sides the
 * other. When the app starts, its tables are made, or brought up to date.
 */
export function databaseOf(schema: SchemaJson, Driver = loadedDriver()): typeof Database {
  class AppDatabase extends Driver {
    constructor(app?: DatabaseSession | null) {
      super(app);
      this.schema = schema;
      this.initDbConString(state.defaultConString ?? '', state.username);
    }
  }
  state.databaseList = [...new Set([...(state.databaseList ?? []), schema.name!])];
  return AppDatabase;
}
