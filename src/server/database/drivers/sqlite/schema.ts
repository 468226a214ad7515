import { addSchemaDriver } from '../../schema/driver.ts';
import '../../schema/operations.ts';
import { ddl } from './ddl.ts';
import { dialect } from './dialect.ts';

/** Importing this file lets SQLite databases change and read their schemas. */

/** The tables that the phone's system keeps in every database are left out. */
const objectsOfType = (type: string): string =>
  `select name from sqlite_master where type = '${type}' and name not like 'sqlite\\_%' escape '\\' ` +
  "and name not like '\\_\\_WebKit%' escape '\\' and name not like 'android\\_%' escape '\\' order by name";

addSchemaDriver(dialect, {
  ddl,
  catalog: {
    tables: objectsOfType('table'),
    views: objectsOfType('view'),
    indexes:
      "select name from sqlite_master where type = 'index' and name not like 'sqlite\\_%' escape '\\' and tbl_name = @2",
  },
});
