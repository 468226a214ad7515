/*
 * Turns a query object into the SQL text of one database product. One Composition goes through all
 * the writers and carries the indentation, the stack of queries being written and the parameters
 * found so far. The writers leave numbered markers between NUL characters where parameters belong,
 * and only when the whole text stands are these replaced by the product's marks and the values put
 * into the caller's list. Differences between products come from the dialect.
 */
import type { SqlContext } from '../model/dialect.ts';
import type {
  AssignmentToken,
  DeleteQuery,
  InsertQuery,
  JsonQuery,
  QueryToken,
  SelectParts,
  UpdateQuery,
} from '../model/query.ts';
import { fill } from './functions.ts';
import { groupingOf } from './grouping.ts';
import { rowCount } from './limits.ts';
import { quote, sequenceOf } from './names.ts';
import {
  directionOf,
  exprOf,
  physicalField,
  write,
  writeBare,
  writeConditions,
  writeFrom,
  type Composition,
} from './tokens.ts';
import { addParameter } from './values.ts';

const step = '  ';

/**
 * The SQL of a query. The values of its parameter tokens are appended to the list, one for each mark in the text. The
 * query stays as it is.
 */
export function compose(db: SqlContext, query: JsonQuery, parameters?: unknown[]): string {
  if (query.type === 's' && query.received)
    throw new Error('A query that another session has sent does not run');
  // Made anew for each call, so an error halfway leaves no indentation or open query behind for
  // the next one. The select member hands writeSelect to the token writers, for tokens that hold a
  // subquery.
  const c: Composition = {
    db,
    functions: db.dialect.functions,
    padding: '',
    queries: [],
    parameters: [],
    select: writeSelect,
  };
  return placeParameters(c, writeStatement(c, query), parameters);
}

function writeStatement(c: Composition, query: JsonQuery): string {
  switch (query.type) {
    case 's':
      return writeSelect(c, query);
    case 'i':
      return writeInsert(c, query);
    case 'u':
      return writeUpdate(c, query);
    case 'd':
      return writeDelete(c, query);
    default:
      // Custom tokens are joined with nothing between them, so any space has to come from the
      // tokens themselves. Without tokens the text is empty.
      return (query.custom ?? []).map((token) => write(c, token)).join('');
  }
}

/** Puts the database's marks where the text holds parameters, and their values into the list in the same order. */
function placeParameters(c: Composition, text: string, list: unknown[] | undefined): string {
  if (!c.parameters.length) return text;
  if (!list) throw new Error('The query holds parameters, but no list to put their values into was given');
  const { dialect } = c.db;
  const places: string[] = [];
  // The order in the finished text counts, not the order of writing, since clauses may be written
  // earlier than they are placed. A parameter whose text was dropped, such as a repeated having
  // condition, never reaches the list.
  return text
    .split('\0')
    .map((piece, i) => {
      // Splitting at NUL makes pieces alternate: even ones are SQL, odd ones are parameter
      // numbers. "x = \0000\000" gives "x = ", "0" and "".
      if (i % 2 === 0) return piece;
      const number = Number(piece);
      // With numbered marks, a parameter that appears twice reuses its first mark and adds one
      // value. With other marks each appearance adds the value again, because the database counts
      // them by position.
      if (places[number] && dialect.numberedPlaceholders) return places[number];
      const { value, datatype } = c.parameters[number]!;
      return (places[number] = addParameter(c.db, list, value, datatype));
    })
    .join('');
}

// ---- Select ----

const lines = (c: Composition, texts: readonly string[]): string =>
  texts.map((text, i) => `${i && !texts[i - 1]!.endsWith(',') ? ',' : ''}\n${c.padding}${text}`).join('');

function writeSelect(c: Composition, query: SelectParts): string {
  const outer = c.padding;
  const { dialect } = c.db;
  // Checked before the query goes on the stack. A limit of 0 is a real limit, which is why the
  // tests below compare with undefined.
  const limit = query.top && limitOf(query.top, 'row limit');
  const offset = query.offset && limitOf(query.offset, 'row offset');
  const limits =
    limit === undefined && offset === undefined
      ? {}
      : dialect.rowLimits({
          limit,
          offset,
          isOrdered: Boolean(query.order?.length),
          isUnion: query.union !== undefined,
        });
  // The query stays on top of the stack while its tokens are written; a nested select puts itself
  // above it and takes itself off again.
  c.queries.push(query);
  c.padding += step;

  const items = query.select ?? [];
  // Written once and used for both the select list and the grouping, so an item repeated in "group
  // by" carries the same parameter numbers. The alias is added later, as it has no place in "group
  // by".
  const bare = items.map((token) => writeBare(c, token));
  let text = '';
  if (items.length) {
    text += `\n${outer}select${query.distinct ? ' distinct' : ''}`;
    if (limit !== undefined) text += ` ${limits.first ?? ''}`;
    text += lines(
      c,
      items.map((token, i) => named(c, query, token, bare[i]!)),
    );
  }
  if (query.from?.length) {
    text += `\n${outer}from`;
    query.from.forEach((table, i) => {
      text += `${i && !table.join ? ',' : ''}\n${c.padding}${writeFrom(c, table)}`;
    });
  }
  const { where, group, having } = groupingOf(c, query, bare);
  if (where.tokens.length) text += `\n${outer}where${writeConditions(c, where.tokens, where.texts)}`;
  if (group.length) text += `\n${outer}group by${lines(c, group)}`;
  if (having.tokens.length) text += `\n${outer}having${writeConditions(c, having.tokens, having.texts)}`;
  if (query.union) {
    // The second select starts at the outer indentation. The step is added again afterwards for
    // "order by", which follows the union and so applies to its whole result.
    c.padding = outer;
    text += `\n${outer}union${query.union.all ? ' all' : ''}\n${outer}${writeSelect(c, query.union)}`;
    c.padding += step;
  }
  if (query.order?.length) {
    text += `\n${outer}order by${lines(
      c,
      query.order.map((token) => write(c, token)),
    )}`;
  }
  if (limits.last) text += (limit === undefined ? ' ' : `\n${outer}`) + limits.last;
  c.queries.pop();
  c.padding = outer;
  // Each clause opens with a line break; the one before the first clause is cut off.
  return text.slice(1);
}

/** A select item with its name in the result. */
function named(c: Composition, query: SelectParts, token: QueryToken, bare: string): string {
  if (token.select) return bare;
  let { alias } = token;
  const field = token.from === undefined ? undefined : String(token.expr);
  // The result column is looked up by the alias, or else by the field name, since that is the name
  // the row will have.
  const datatype = query.schema?.columns[alias ?? field ?? '']?.datatype;
  const template = datatype && c.db.dialect.selectTemplates?.[datatype];
  let text = template ? fill(template, [bare]) : bare;
  // A template or a physical name would change the name of the result column, so the logical one
  // is set as alias: F1 becomes "F1 as Nome". A given alias stays.
  if (field && (template || physicalField(c, field, token.from!) !== field)) alias ||= field;
  if (alias) text = withAlias(token, text, quote(c.db, alias));
  return text + directionOf(token);
}

/** The name goes before a comment that ends the item. */
function withAlias(token: QueryToken, text: string, alias: string): string {
  const last = token.select ? undefined : token.p?.at(-1);
  const comment = last && exprOf(last);
  if (!comment?.trimStart().startsWith('--')) return `${text} as ${alias}`;
  // Behind the comment the alias would be part of it. The cut counts characters from the end, so
  // the text must end with the comment exactly as its token holds it: "a --n" with alias X becomes
  // "a as X--n".
  return `${text.slice(0, -comment.length).trimEnd()} as ${alias}${comment}`;
}

/** What a row limit or offset stands for; it reaches the text as a number only. */
function limitOf(token: QueryToken, what: string): number {
  // This call always throws, since the words are no number; it serves to give the same message as
  // other bad limits.
  if (token.select) return rowCount('a subquery', what);
  if (token.p?.length === 1) return limitOf(token.p[0]!, what);
  return rowCount(
    'locVar' in token ? token.locVar : token.value !== undefined ? token.value : token.expr,
    what,
  );
}

// ---- The others ----

/** A list of conditions that came out empty would change every row; whoever wants that gives no list. */
function writeWhere(c: Composition, where: QueryToken[] | undefined): string {
  if (!where) return '';
  if (!where.length)
    throw new Error('An update or delete with an empty list of conditions would change every row');
  // The indentation is not put back, because the conditions are the last thing an update or delete
  // writes.
  c.padding += step;
  const texts = where.map((token) => write(c, token));
  return `\nwhere${writeConditions(c, where, texts)}`;
}

function writeUpdate(c: Composition, query: UpdateQuery): string {
  const { table, select = [], where } = query;
  c.queries.push({ table });
  c.padding = step;
  const items = select.map((token) => {
    const value = write(c, token);
    // A token without a field stands in the list as its own text, with no assignment around it.
    return token.field ? `${quote(c.db, c.db.getObjDMCode(table, token.field))} = ${value}` : value;
  });
  const text = `update ${quote(c.db, c.db.getObjDMCode(table))} set${lines(c, items)}`;
  c.padding = '';
  return text + writeWhere(c, where);
}

/**
 * Tells a token that brings a value from one that only names a column. The key locVar is enough,
 * even when its value is undefined.
 */
const holdsValue = (token: AssignmentToken): boolean =>
  Boolean(token.select || token.p || token.asPar || 'locVar' in token || exprOf(token) !== undefined);

function writeInsert(c: Composition, query: InsertQuery): string {
  const { table, select = [], subquery, counter, upsert } = query;
  const { dialect } = c.db;
  const column = (field: string): string => quote(c.db, c.db.getObjDMCode(table, field));
  c.queries.push({ table });
  c.padding = step;
  const fields = select.filter((token) => token.field).map((token) => column(token.field!));
  const values = select
    .filter((token) => holdsValue(token) || (token.field && !subquery))
    .map((token) => write(c, token));
  // The key comes from a sequence only if the caller has not set the column. Both sides of the
  // comparison are quoted physical names. For table T1 and counter F1 the sequence is T1_F1.
  if (counter && dialect.nextKey && !subquery && !fields.includes(column(counter))) {
    fields.push(column(counter));
    values.push(
      dialect.nextKey(quote(c.db, sequenceOf(c.db.getObjDMCode(table), c.db.getObjDMCode(table, counter)))),
    );
  }
  // The table name follows directly, so the dialect's own opening has to end with a space.
  let text = (upsert && dialect.upsertInto) || 'insert into ';
  text += quote(c.db, c.db.getObjDMCode(table));
  if (fields.length) text += ` (${lines(c, fields)}\n)`;
  if (values.length) text += ` values (${lines(c, values)}\n)`;
  c.padding = '';
  if (subquery) text += `\n${writeSelect(c, subquery)}`;
  if (counter && dialect.returning) text += dialect.returning(column(counter));
  return text;
}

function writeDelete(c: Composition, query: DeleteQuery): string {
  const { table, alias, where } = query;
  c.queries.push({ table });
  const name = alias ? ` ${quote(c.db, alias)}` : '';
  // The name brings its own leading space. For table T with alias a this gives "delete a from T a"
  // where the product wants the alias first, and "delete from T a" elsewhere.
  return `delete${c.db.dialect.deletesByAlias ? name : ''} from ${quote(c.db, c.db.getObjDMCode(table))}${name}${writeWhere(c, where)}`;
}
