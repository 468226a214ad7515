import type { QueryToken } from '../model/query.ts';

/**
 * The topics of a receiver as a condition on the JSON text of the stored topics. It lets through every message that can
 * match, and some that do not: the synchronization object matches exactly afterwards.
 */

/** In the place of a topic: the sender's "*"; a record without any key; a key whose value is a list. */
export const wildcard = Symbol('*');
export const emptyRecord = Symbol('{}');
const listOf = Symbol('[');

const innerRecord = ['[{', ',{', ':{'];

type Topics = unknown;

const join = (name: 'and' | 'or', a: QueryToken | undefined, b: QueryToken): QueryToken =>
  a ? { expr: name, op: true, p: [a, b] } : b;

const enclosed = (token: QueryToken | undefined): QueryToken | undefined =>
  token && !token.select && token.expr !== '>' && token.expr !== '='
    ? { p: [{ expr: '(' }, token, { expr: ')' }] }
    : token;

/** Whether the stored text holds the piece, or does not. */
const find = (piece: string, is: '>' | '=' = '>'): QueryToken => ({
  expr: is,
  op: true,
  p: [
    { expr: 'find', funct: true, p: [{ locVar: piece }, { expr: 'topics', from: '' }, { expr: 1 }] },
    { expr: 0 },
  ],
});

const isRecord = (topics: Topics): topics is Record<string, Topics> =>
  typeof topics === 'object' && topics !== null && !Array.isArray(topics);

/** The condition on column "topics"; nothing when every message matches. */
export function syncTopicsFilter(topics: Topics, key?: string): QueryToken | undefined {
  if (Array.isArray(topics)) {
    let any: QueryToken | undefined;
    for (const entry of topics) {
      const condition = syncTopicsFilter(entry, key);
      if (!condition) return undefined;
      any = join('or', any, condition);
    }
    return enclosed(any);
  }
  if (isRecord(topics)) return recordFilter(topics);
  if (topics === '*' && !key) return undefined;
  const name = key ? `${JSON.stringify(key)}:` : '';
  return find(name + pieceOf(topics));
}

function pieceOf(topic: Topics): string {
  switch (topic) {
    case '*':
      return '';
    case listOf:
      return '[';
    case wildcard:
      return '"*"';
    case emptyRecord:
      return '{}';
  }
  return JSON.stringify(topic) ?? 'null';
}

function recordFilter(topics: Record<string, Topics>): QueryToken | undefined {
  const keys = Object.keys(topics);
  let every: QueryToken | undefined;
  for (const key of keys) {
    let condition = keyFilter(key, topics[key]);
    if (!condition) continue;
    // A message for {club: 1} is also for a receiver with {club: 1, zone: 2}.
    if (keys.length > 1) condition = enclosed(join('or', condition, find(`${JSON.stringify(key)}:`, '=')))!;
    every = join('and', every, condition);
  }
  if (!every || keys.length === 1) return enclosed(every);
  // Where the text holds records in a list or in each other, a key may stand in another one than that which matches.
  return enclosed(innerRecord.reduce((any, piece) => join('or', any, find(piece)), every));
}

/** The stored record has that value under the key, or a list there and the value somewhere. */
function keyFilter(key: string, value: Topics): QueryToken | undefined {
  if (value === '*' || !key) return syncTopicsFilter(value, key);
  const values: Topics[] = Array.isArray(value) ? value : [value];
  const direct = syncTopicsFilter(values, key);
  if (!direct) return undefined;
  const somewhere = syncTopicsFilter(values);
  const list = syncTopicsFilter(listOf, key)!;
  return enclosed(join('or', direct, enclosed(somewhere ? join('and', list, somewhere) : list)!));
}
