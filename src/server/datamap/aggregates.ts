/** What the numbers of a group come to. A missing value counts as 0. */

export const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0);
export const average = (values: readonly number[]): number => sum(values) / values.length;
/** Not by way of arguments, of which there may be too many. */
export const min = (values: readonly number[]): number =>
  values.reduce((least, value) => Math.min(least, value), Infinity);
export const max = (values: readonly number[]): number =>
  values.reduce((most, value) => Math.max(most, value), -Infinity);

/** The middle of the values as they stand; of an even number of them the mean of the two middle ones. */
export function median(values: readonly number[]): number {
  const middle = values.length >> 1;
  return values.length % 2 ? values[middle]! : average(values.slice(middle - 1, middle + 1));
}

export function variance(values: readonly number[]): number {
  const mean = average(values);
  return average(values.map((value) => (value - mean) ** 2));
}
