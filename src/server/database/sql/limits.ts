/** A count of rows as a number: limits and offsets come from outside too, and never reach a text as they came. */
export function rowCount(value: unknown, what: string): number {
  const count = typeof value === 'string' && /^\s*\d+\s*$/.test(value) ? Number(value) : value;
  if (typeof count === 'number' && Number.isSafeInteger(count) && count >= 0) return count;
  throw new Error(
    `The ${what} must be a whole number of 0 or more, not ${typeof value} "${String(value).slice(0, 40)}"`,
  );
}
