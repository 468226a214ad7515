import { publish } from '../../src/server/core/namespace.ts';
import { databaseOf } from '../../src/server/database/schema/database-of.ts';
import {
  atMost,
  flag,
  id,
  integer,
  key,
  required,
  schemaOf,
  table,
  text,
} from '../../src/server/database/schema/declare.ts';

/** The books on a shelf. Each column keeps its number for ever, by which the database finds it again under another name. */
export const Books = table(1, 'Books', {
  Id: id(1, key),
  Title: text(2, required, atMost(100)),
  Author: text(3, atMost(100)),
  Year: integer(4),
  IsRead: flag(5),
});

export const shelf = schemaOf('DBShelf', [Books]);
publish('DBShelf', databaseOf(shelf));
