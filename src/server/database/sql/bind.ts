import type { SqlContext } from '../model/dialect.ts';
import type { SqlCommand } from '../model/schema.ts';
import { toSql } from './values.ts';

/** Writes a command's parameters into its text, each in the place of a "?" that stands outside quotes. */
export function bindParameters(db: SqlContext, command: SqlCommand): void {
  const { params } = command;
  if (!params) return;
  let next = 0;
  command.sql = command.sql.replace(/'[^']*'|\?/g, (piece) =>
    piece === '?' ? toSql(db, params[next++]) : piece,
  );
  delete command.params;
}
