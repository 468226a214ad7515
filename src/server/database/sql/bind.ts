import type { SqlContext } from '../model/dialect.ts';
import type { SqlCommand } from '../model/schema.ts';
import { addParameter, toSql } from './values.ts';

/**
 * Writes a command's parameters into its text, each in the place of a "?" that stands outside quotes. Gives those that go
 * beside the text instead, where the product wants that.
 */
export function bindParameters(db: SqlContext, command: SqlCommand): unknown[] {
  const { params } = command;
  const beside: unknown[] = [];
  if (!params) return beside;
  const write = (value: unknown): string =>
    db.dialect.bindsCommands ? addParameter(db, beside, value) : toSql(db, value);
  let next = 0;
  command.sql = command.sql.replace(/'[^']*'|\?/g, (piece) =>
    piece === '?' ? write(params[next++]) : piece,
  );
  delete command.params;
  return beside;
}
