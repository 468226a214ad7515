import { expect, test } from 'vitest';
import { Postgres } from '../drivers/postgres/postgres.ts';
import '../drivers/postgres/schema.ts';
import type { SchemaJson, SqlCommand } from '../model/schema.ts';
import { id, indexed, integer, key, schemaOf, table, text, type Column } from './declare.ts';

test('no two columns or tables share a number, by which the database finds them again', () => {
  expect(() => table(1, 'Books', { Id: id(1, key), Title: text(2), Year: integer(2) })).toThrow(
    'The columns of Books: Title and Year both have the number 2',
  );
  const tables = ['Books', 'Readers'].map((name) => table(1, name, { Id: id(1, key) }));
  expect(() => schemaOf('DBShelf', tables)).toThrow('The tables of DBShelf: Books and Readers both');
});

test('an index stays with its column, also when another one takes the name', () => {
  const statements = (next: SchemaJson, previous: SchemaJson): string[] => {
    const list: SqlCommand[] = [];
    new Postgres().updateDatabase(list, next, previous);
    return list.map(({ sql }) => sql);
  };
  const shelfOf = (columns: Record<string, Column>): SchemaJson =>
    schemaOf('DBShelf', [table(1, 'Books', { Id: id(1, key), ...columns })]);
  const [plain, first, second] = [
    shelfOf({ Place: id(2) }),
    shelfOf({ Place: id(2, indexed) }),
    shelfOf({ Place: id(3, indexed), Room: id(2, indexed) }),
  ];
  expect(statements(first, plain)).toEqual(['create index "table-0001-lookup-000002" on Books (Place)']);
  expect(statements(second, first)).toEqual([
    'alter table Books rename column Place to Room',
    'alter table Books add Place char(24)',
    'create index "table-0001-lookup-000003" on Books (Place)',
  ]);
  expect(statements(plain, first)).toEqual(['drop index if exists "table-0001-lookup-000002"']);
});
