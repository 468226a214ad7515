import type { FunctionTable, SqlFunction } from '../model/query.ts';

/** The functions and operators of queries, as most databases write them. A name is compared exactly. */
export const Functions: FunctionTable = {
  '^': { expr: 'power(@1, @2)', op: true },
  '%': { op: true },
  '*': { expr: '@1 * @2', op: true },
  '/': { expr: '@1 / @2', op: true },
  '+': { expr: '@1 + @2', op: true },
  '-': { expr: '@1 - @2', op: true },
  '<': { expr: '@1 < @2', op: true },
  '>': { expr: '@1 > @2', op: true },
  '=': { expr: '@1 = @2', op: true },
  '>=': { expr: '@1 >= @2', op: true },
  '<=': { expr: '@1 <= @2', op: true },
  '<>': { expr: '@1 <> @2', op: true },
  and: { expr: '@1 and @2', op: true },
  or: { expr: '@1 or @2', op: true },
  like: { expr: '@1 like @2', op: true },
  'not like': { expr: '@1 not like @2', op: true },
  // With a pattern in which a backslash takes the meaning from the sign behind it.
  'like escaped': { expr: "@1 like @2 escape '\\'", op: true },
  'not like escaped': { expr: "@1 not like @2 escape '\\'", op: true },
  '&': { expr: '@1 & @2', op: true },
  '|': { expr: '@1 | @2', op: true },
  not: { expr: 'not @1', op: true },
  'is null': { expr: '@1 is null', op: true },
  'is not null': { expr: '@1 is not null', op: true },
  in: { expr: '@1 in @2', op: true },
  'not in': { expr: '@1 not in @2', op: true },
  exists: { expr: 'exists @1', op: true },
  all: { expr: 'all @1', op: true },
  any: { expr: 'any @1', op: true },
  '||': { expr: '@1 || @2', op: true },

  sum: { expr: 'sum(@1)', aggr: true },
  avg: { expr: 'avg(@1)', aggr: true },
  count: { expr: 'count(@1)', aggr: true },
  countDistinct: { expr: 'count(distinct @1)', aggr: true },
  max: { expr: 'max(@1)', aggr: true },
  min: { expr: 'min(@1)', aggr: true },
  stdDev: { expr: 'stddev(@1)', aggr: true },
  variance: { expr: 'variance(@1)', aggr: true },

  now: { rt: 'dt' },
  today: { rt: 'da' },
  time: { rt: 'ti' },
  toDate: { rt: 'da' },
  toTime: { rt: 'ti' },
  getDate: { rt: 'da' },
  getTime: { rt: 'ti' },

  abs: { expr: 'ABS(@1)' },
  sign: { expr: 'SIGN(@1)' },
  exp: { expr: 'EXP(@1)' },
  sqrt: { expr: 'SQRT(@1)' },
  ln: { expr: 'LN(@1)' },
  sin: { expr: 'SIN(@1)' },
  cos: { expr: 'COS(@1)' },
  tan: { expr: 'TAN(@1)' },
  cot: { expr: 'COT(@1)' },
  asin: { expr: 'ASIN(@1)' },
  acos: { expr: 'ACOS(@1)' },
  atan: { expr: 'ATAN(@1)' },
  lower: { expr: 'LOWER(@1)' },
  upper: { expr: 'UPPER(@1)' },
  length: { expr: 'LENGTH(@1)' },
  ltrim: { expr: 'LTRIM(@1)' },
  rtrim: { expr: 'RTRIM(@1)' },
  trim: { expr: 'LTRIM(RTRIM(@1))' },
  replace: { expr: 'REPLACE(@1, @2, @3)' },
  if: { expr: 'CASE WHEN @1 THEN @2 ELSE @3 END' },
  coalesce: { expr: 'COALESCE(@1, @2)' },
  blobSize: { expr: 'LENGTH(@1)' },
};

const synonyms = {
  average: 'avg',
  log: 'ln',
  arcSin: 'asin',
  arcCos: 'acos',
  arcTan: 'atan',
  trimLeft: 'ltrim',
  trimRight: 'rtrim',
  fillLeft: 'lpad',
  fillRight: 'rpad',
  nullValue: 'coalesce',
};

/** A product's whole table: the common entries, its own in their place, and the synonyms of what came out. */
export function functionTable(own: FunctionTable = {}): FunctionTable {
  const table: Record<string, SqlFunction> = { ...Functions, ...own };
  for (const [name, target] of Object.entries(synonyms)) {
    const entry = table[target];
    if (entry) table[name] = entry;
  }
  return table;
}

/** A template cut at its marks: pieces of text, and between them the numbers of operands. */
const cut = new Map<string, (string | number)[]>();

function piecesOf(template: string): (string | number)[] {
  let pieces = cut.get(template);
  if (!pieces) {
    pieces = template.split(/@(\d+)/).map((piece, i) => (i % 2 ? Number(piece) : piece));
    cut.set(template, pieces);
  }
  return pieces;
}

/** Puts the operands into the template. A mark without an operand stays as it stands. */
export function fill(template: string, operands: readonly string[]): string {
  let text = '';
  for (const piece of piecesOf(template)) {
    text += typeof piece === 'string' ? piece : (operands[piece - 1] ?? `@${piece}`);
  }
  return text;
}
