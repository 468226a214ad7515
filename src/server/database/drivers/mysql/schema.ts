import type { Catalog } from '../../schema/catalog.ts';
import { addSchemaDriver } from '../../schema/driver.ts';
import '../../schema/operations.ts';
import { ddl } from './ddl.ts';
import { dialect } from './dialect.ts';

/** Importing this file lets MySQL databases change and read their schemas. */

/** The database of the connection, unless another one is named. */
const here = "coalesce(nullif(@1, ''), database())";

const tablesOfKind = (kind: string): string =>
  `select table_name as name from INFORMATION_SCHEMA.TABLES where table_schema = ${here} and table_type = '${kind}' order by table_name`;

const catalog: Catalog = {
  tables: tablesOfKind('BASE TABLE'),
  views: tablesOfKind('VIEW'),
  fields: `select C.column_name, C.column_default, C.is_nullable, C.data_type, C.character_maximum_length,
  C.numeric_precision, C.numeric_scale, (select count(*) from INFORMATION_SCHEMA.KEY_COLUMN_USAGE K
    where K.constraint_name = 'PRIMARY' and K.table_schema = C.table_schema and K.table_name = C.table_name
      and K.column_name = C.column_name) as pk
from INFORMATION_SCHEMA.COLUMNS C
where C.table_schema = ${here} and C.table_name = @2
order by C.ordinal_position`,
  foreignKeys: `select K.constraint_name, R.update_rule, R.delete_rule, K.column_name as fk_column_name,
  K.referenced_table_name as ref_table_name, K.referenced_column_name as ref_column_name
from INFORMATION_SCHEMA.KEY_COLUMN_USAGE K
  inner join INFORMATION_SCHEMA.REFERENTIAL_CONSTRAINTS R
    on R.constraint_schema = K.constraint_schema and R.constraint_name = K.constraint_name and R.table_name = K.table_name
where K.table_schema = ${here} and K.table_name = @2
order by K.constraint_name, K.ordinal_position`,
  indexes: `select distinct index_name as name from INFORMATION_SCHEMA.STATISTICS
where table_schema = ${here} and table_name = @2 and index_name <> 'PRIMARY'`,
  /** Some servers write out that there is no default. */
  adapt(fields) {
    for (const field of fields) if (field.defaultValue === 'NULL') field.defaultValue = null;
  },
};

addSchemaDriver(dialect, { ddl, catalog });
