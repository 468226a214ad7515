import type { FieldJson, ForeignKeyJson, IndexJson, SchemaJson, TableJson } from '../model/schema.ts';
import { asideOf, inTurn, pairUp } from './pairs.ts';

/** A table as it stands at a stage. */
interface Standing extends TableJson {
  fks: ForeignKeyJson[];
  indexes: IndexJson[];
}

const copyOf = (table: TableJson): Standing => ({
  ...table,
  fields: [...table.fields],
  fks: [...(table.fks ?? [])],
  indexes: [...(table.indexes ?? [])],
});

const isSame = (one: unknown, other: unknown): boolean => JSON.stringify(one) === JSON.stringify(other);
const hasSame = (list: readonly unknown[] = [], item: unknown): boolean =>
  list.some((each) => isSame(each, item));

/**
 * The schemas on the way from one to another, each a single change away from the one before. Databases that keep every
 * change at once are led this way: an update that was cut off goes on from the last stage that was noted.
 */
export function stagesBetween(previous: SchemaJson, next: SchemaJson): SchemaJson[] {
  const stages: SchemaJson[] = [];
  const standing = (previous.tables ?? []).map(copyOf);
  const reach = (): void => void stages.push({ ...next, tables: standing.map(copyOf) });
  const { pairs, gone } = pairUp<TableJson, Standing>(next.tables, standing);

  // Keys that refer to a table, or lie in it, would hold up its changes.
  const untouched = (table: Standing): TableJson | undefined => {
    const now = pairs.find(({ was }) => was === table)?.now;
    return now && isSame({ ...copyOf(now), fks: [] }, { ...table, fks: [] }) ? now : undefined;
  };
  const resting = new Map(standing.map((table) => [table, untouched(table)]));
  const isReferable = (name: string): boolean => {
    const target = standing.find((table) => table.name === name);
    return !target || resting.get(target) !== undefined;
  };
  for (const [table, now] of resting) {
    cut(table.fks, (key) => isReferable(key.t) && hasSame(now?.fks, key), reach);
  }
  for (const { now, was } of pairs) if (was) cut(was.indexes, (index) => hasSame(now.indexes, index), reach);
  for (const table of gone) {
    standing.splice(standing.indexOf(table), 1);
    reach();
  }

  const present = new Map<TableJson, Standing>();
  const aside = (table: Standing): Standing => {
    Object.assign(table, asideOf(table));
    reach();
    return table;
  };
  for (const { now, was } of inTurn(pairs, aside)) {
    const table = was ?? { ...copyOf(now), fks: [], indexes: [] };
    present.set(now, table);
    if (was) {
      changeFields(was, now, reach);
      if (isOnlyRespelt(was.name, now.name)) aside(was);
    } else standing.push(table);
    table.name = now.name;
    reach();
  }
  for (const { now } of pairs) grow(present.get(now)!.indexes, now.indexes, reach);
  for (const { now } of pairs) grow(present.get(now)!.fks, now.fks, reach);
  return stages;
}

/** Takes off the first that doesn't stay and all behind it, as every update does, beginning with the last. */
function cut<T>(list: T[], stays: (item: T) => boolean, reach: () => void): void {
  const first = list.findIndex((item) => !stays(item));
  while (first >= 0 && list.length > first) {
    list.pop();
    reach();
  }
}

function grow<T>(list: T[], wanted: readonly T[] = [], reach: () => void): void {
  for (const item of wanted) {
    if (hasSame(list, item)) continue;
    list.push(item);
    reach();
  }
}

/** Whether nobody could tell from the names that the change was made, as databases may not keep the letter case. */
const isOnlyRespelt = (was: string, now: string): boolean =>
  was !== now && was.toLowerCase() === now.toLowerCase();

/** Of a field first the name changes, then the type, then whether it is required; the primary key comes last. */
function changeFields(table: Standing, now: TableJson, reach: () => void): void {
  const { pairs, gone } = pairUp<FieldJson>(now.fields, table.fields);
  const put = (was: FieldJson, field: FieldJson): FieldJson => {
    table.fields = table.fields.map((each) => (each === was ? field : each));
    reach();
    return field;
  };
  for (const field of gone) {
    const free = field.pk ? put(field, { ...field, pk: false }) : field;
    table.fields = table.fields.filter((each) => each !== free);
    reach();
  }
  for (const { now: field, was } of inTurn(pairs, (each) => put(each, asideOf(each)))) {
    if (was && isSame(was, field)) continue;
    let standing = was;
    if (standing) {
      if (isOnlyRespelt(standing.name, field.name)) standing = put(standing, asideOf(standing));
      standing = put(standing, { ...standing, name: field.name });
    } else {
      standing = { ...field, pk: false, notn: false }; // the rows that are there have no value yet
      table.fields = [...table.fields, standing];
      reach();
    }
    const { pk = false, notn = false } = standing;
    standing = put(standing, { ...field, pk, notn });
    put(standing, { ...field, pk, notn: Boolean(field.notn || (field.pk && !pk)) });
  }
  table.fields = now.fields;
  reach();
}
