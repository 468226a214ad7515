import { isDataMap as hasRows, kindOf } from '../core/kind.ts';
import type { AnyMap, DataMap } from './datamap.ts';
import type { DataRow } from './row.ts';

/** Documents' collections are data maps too, and documents are rows. */

export const isDataMap = hasRows as (value: unknown) => value is DataMap<any>;

export const isRow = (value: unknown): value is DataRow => {
  const kind = kindOf(value);
  return kind === 'row' || kind === 'document';
};

/** How errors call a data map, as "data map books of Shelf". */
export const titleOf = ({ name, view }: AnyMap): string =>
  ['data map', ...(name ? [name] : []), ...(view ? ['of', view.className] : [])].join(' ');
