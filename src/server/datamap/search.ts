import { run, type Waiting } from '../../shared/coroutine.ts';
import { classDT, DataTypes } from '../core/locale/datatypes.ts';
import type { QueryToken } from '../database/model/query.ts';
import type { DataColumn } from './columns.ts';
import type { AnyMap, DataMap } from './datamap.ts';
import { dropLoads } from './load.ts';
import { referencesIn, type ClientReferences } from './references.ts';

/**
 * The text search of an autocomplete or a list. It widens until it finds rows: the exact text, its beginning, any part of
 * it, then the other columns.
 */

/** The search that a map began last. Another text ends the search before it, whose answers may still come. */
const latest = new WeakMap<AnyMap, object>();

export function search(map: AnyMap, text: string | null | undefined): void {
  const { query } = map;
  if (typeof query !== 'object' || !query) return;
  const turn = {};
  latest.set(map, turn);
  map.searching = false; // the search before it has ended
  if (text === undefined || text === null) {
    map.addParentFilters();
    map.removeLKEFilters();
    run(map.reload(), () => {}); // `onError` has heard of a failure
    return;
  }
  const options = { skip: false };
  run(map.fireOnSearch(text, options), (_, error) => {
    if (error || options.skip || latest.get(map) !== turn) return;
    map.removeParentFilters();
    run(map.tryLKESearch(text, 0), () => {});
  });
}

/** Ends a search for which nobody wants other rows: what it has found stays until somebody loads them. */
export function leaveSearch(map: AnyMap): void {
  latest.delete(map);
  map.searching = false;
  dropLoads(map);
  map.addParentFilters();
  map.removeLKEFilters();
  map.loaded = false;
}

/** Searches from that attempt on, until rows are found or nothing is left to try. */
export function* trySearch(map: AnyMap, text: string, first: number): Waiting<void> {
  const turn = latest.get(map);
  // A text with a wildcard says itself how it is to match.
  for (let attempt = text.includes('*') ? Math.max(first, 2) : first; ; attempt++) {
    map.removeLKEFilters();
    if (text) addCriteria(map, text, attempt);
    if (text ? !map.lkeFilters?.length : attempt > 0) break;
    map.searching = true;
    try {
      yield* map.reload();
    } catch {
      break; // `onError` has heard of it
    } finally {
      if (latest.get(map) === turn) map.searching = false;
    }
    if (latest.get(map) !== turn) return;
    if (map.rows.length) break;
  }
  map.initElement();
}

function addCriteria(map: AnyMap, text: string, attempt: number): void {
  const searched = ((map as DataMap).schema?.getColumns(true) ?? []).filter(
    ({ datatype, unbound }) => classDT(datatype) === 's' && datatype !== DataTypes.UUID && !unbound,
  );
  const decode = searched.find(({ index }) => index > 0); // the column at 0 is the key
  const columns =
    attempt < 3 ? [decode] : attempt === 3 ? searched.filter((column) => column !== decode) : [];
  const criterion = text.includes('*') ? text : ([`=${text}`, `${text}*`][attempt] ?? `*${text}*`);
  map.lkeFilters = columns.flatMap((column) => (column ? [column.addFilter(criterion, true)] : []));
}

/** Takes the search's criteria off the columns. */
export function removeCriteria(map: AnyMap): void {
  const columns: DataColumn[] = Object.values((map as DataMap).schema?.columns ?? {});
  for (const filter of map.lkeFilters ?? []) {
    const holder = columns.find(({ filters }) => filters.includes(filter));
    holder?.filters.splice(holder.filters.indexOf(filter), 1);
  }
  map.lkeFilters = undefined;
}

/** A field whose list shows its own choice alone is to search in all of the list. */
export function removeParentFilters(map: AnyMap): void {
  const { query, parentElement } = map;
  if (typeof query !== 'object' || query?.type !== 's' || !query.where || !parentElement) return;
  const references = [...((map.clientRefs as ClientReferences | null)?.values() ?? [])];
  const own = references.filter(({ obj }) => obj === parentElement).flatMap(({ tokens }) => tokens);
  const concernsParent = (token: QueryToken): boolean =>
    referencesIn(token).some((reference) => own.includes(reference));
  const taken = query.where.filter(concernsParent);
  if (!taken.length) return;
  (map.parentRefs ??= []).push(...taken);
  query.where = query.where.filter((token) => !taken.includes(token));
  if (!query.where.length) delete query.where;
}

export function addParentFilters(map: AnyMap): void {
  const { query } = map;
  if (map.parentRefs?.length && typeof query === 'object' && query?.type === 's') {
    (query.where ??= []).push(...map.parentRefs);
  }
  map.parentRefs = undefined;
}
