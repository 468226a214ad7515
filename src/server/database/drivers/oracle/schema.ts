import type { Catalog } from '../../schema/catalog.ts';
import { addSchemaDriver } from '../../schema/driver.ts';
import '../../schema/operations.ts';
import { ddl } from './ddl.ts';
import { dialect } from './dialect.ts';

/** Importing this file lets Oracle databases change and read their schemas. */

/** The user's own tables, unless another owner is named. */
const owner = "coalesce(upper(@1), sys_context('userenv', 'current_schema'))";

const catalog: Catalog = {
  tables: `select table_name as name from all_tables where owner = ${owner} order by table_name`,
  views: `select view_name as name from all_views where owner = ${owner} order by view_name`,
  fields: `select C.column_name, case when C.data_scale > 0 then 'DECIMAL' else C.data_type end as data_type,
  coalesce(C.data_precision, nullif(C.char_length, 0), C.data_length) as character_maximum_length,
  C.data_scale as numeric_scale, decode(C.nullable, 'N', 'NO', 'YES') as is_nullable,
  (select count(*) from all_constraints K
    inner join all_cons_columns KC on KC.owner = K.owner and KC.constraint_name = K.constraint_name and KC.table_name = K.table_name
    where K.constraint_type = 'P' and K.owner = C.owner and K.table_name = C.table_name and KC.column_name = C.column_name) as pk
from all_tab_columns C
where C.owner = ${owner} and C.table_name = @2
order by C.column_id`,
  foreignKeys: `select K.constraint_name, 'NO ACTION' as update_rule, K.delete_rule, KC.column_name as fk_column_name,
  RC.table_name as ref_table_name, RC.column_name as ref_column_name
from all_constraints K
  inner join all_cons_columns KC on KC.owner = K.owner and KC.constraint_name = K.constraint_name
  inner join all_cons_columns RC on RC.owner = K.r_owner and RC.constraint_name = K.r_constraint_name and RC.position = KC.position
where K.constraint_type = 'R' and K.owner = ${owner} and K.table_name = @2
order by K.constraint_name, KC.position`,
  indexes: `select index_name as name from all_indexes where table_owner = ${owner} and table_name = @2`,
};

addSchemaDriver(dialect, { ddl, catalog });
