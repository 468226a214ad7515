import { allOrNothing } from '../../core/all-or-nothing.ts';
import type { Database } from '../database.ts';
import type { SchemaJson, SqlCommand, TableJson } from '../model/schema.ts';
import { stagesBetween } from './stages.ts';
import { foreignKeyName } from './statements.ts';

/** Updates of databases that keep each change of the schema at once: one that was cut off is finished by the next. */

/** Notes each change when it is made, since nothing takes it back. */
export function* goByStages(db: Database, stored: SchemaJson): Generator<unknown, void, any> {
  // The last update may have ended between a change and its note.
  const { tables } = yield* db.importSchema({ tables: yield* db.listTables() });
  const made = differenceOf(namesIn(db, stored.tables?.map(asListed)), namesIn(db, tables));
  let present = stored;
  for (const next of stagesBetween(stored, db.schema)) {
    const list: SqlCommand[] = [];
    db.updateDatabase(list, next, present);
    if (list.length) {
      const { come, gone } = differenceOf(
        namesIn(db, present.tables?.map(asListed)),
        namesIn(db, next.tables?.map(asListed)),
      );
      const isMade = come.size + gone.size > 0 && isWithin(come, made.come) && isWithin(gone, made.gone);
      if (!isMade) yield* db.executeCommands(list);
      yield* note(db, next);
    }
    present = next;
  }
  yield* note(db, db.schema);
}

function* note(db: Database, schema: SchemaJson): Generator<unknown, void, any> {
  const list: SqlCommand[] = [];
  db.saveZSchema(list, schema);
  if (db.zSchemaExists) yield* allOrNothing(db, () => db.executeCommands(list));
  else yield* db.executeCommands(list);
  db.zSchemaExists = true;
}

type Named = readonly { name: string }[];
interface Listed {
  name: string;
  fields?: readonly { name: string; pk?: boolean }[];
  indexes?: Named;
  fks?: Named;
}

const asListed = (table: TableJson): Listed => ({
  ...table,
  fks: (table.fks ?? []).map((key) => ({ name: foreignKeyName(table, key) })),
});

/** The names of tables and of what is in them, as far as the database keeps their letter case. */
function namesIn({ dialect }: Database, tables: readonly Listed[] = []): Set<string> {
  const names = tables.flatMap(({ name: table, fields = [], indexes = [], fks = [] }) => [
    table,
    ...[fields, indexes, fks, fields.filter(({ pk }) => pk)].flatMap((list, i) =>
      list.map(({ name }) => [table, i, name].join()),
    ),
  ]);
  return new Set(dialect.foldsCase ? names.map((name) => name.toLowerCase()) : names);
}

interface Difference {
  come: Set<string>;
  gone: Set<string>;
}

const differenceOf = (before: Set<string>, after: Set<string>): Difference => ({
  come: new Set([...after].filter((name) => !before.has(name))),
  gone: new Set([...before].filter((name) => !after.has(name))),
});
const isWithin = (some: Set<string>, all: Set<string>): boolean => [...some].every((name) => all.has(name));
