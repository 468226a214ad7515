import { expect, test } from 'vitest';
import { id, integer, key, schemaOf, table, text } from './declare.ts';

test('no two columns or tables share a number, by which the database finds them again', () => {
  expect(() => table(1, 'Books', { Id: id(1, key), Title: text(2), Year: integer(2) })).toThrow(
    'The columns of Books: Title and Year both have the number 2',
  );
  const tables = ['Books', 'Readers'].map((name) => table(1, name, { Id: id(1, key) }));
  expect(() => schemaOf('DBShelf', tables)).toThrow('The tables of DBShelf: Books and Readers both');
});
