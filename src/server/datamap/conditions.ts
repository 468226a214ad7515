import type { QueryToken } from '../database/model/query.ts';

/** The pieces of which filters and pages make their conditions. */

export const and = (one: QueryToken, other: QueryToken): QueryToken => ({ expr: 'and', p: [one, other] });
export const or = (one: QueryToken, other: QueryToken): QueryToken => ({ expr: 'or', p: [one, other] });
export const group = (condition: QueryToken): QueryToken => ({
  p: [{ expr: '(' }, condition, { expr: ')' }],
});
export const isNull = (field: QueryToken): QueryToken => ({ expr: 'is null', p: [field] });
export const isNotNull = (field: QueryToken): QueryToken => ({ expr: 'is not null', p: [field] });
export const compare = (operator: string, field: QueryToken, value: QueryToken): QueryToken => ({
  expr: operator,
  p: [field, value],
});
