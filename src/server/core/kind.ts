/**
 * What an object of the server side is. The core meets data maps, rows, documents and databases among the children and
 * properties it handles, and tells them by this mark, since their classes stand above it.
 */
export type Kind =
  | 'session'
  | 'view'
  | 'element'
  | 'timer'
  | 'pubsub'
  | 'device'
  | 'datamap'
  | 'group'
  | 'row'
  | 'document'
  | 'collection'
  | 'database';

const mark = Symbol('kind');

/** Marks all instances of a class. */
export function markKind(owner: { prototype: object }, kind: Kind): void {
  Object.defineProperty(owner.prototype, mark, { value: kind });
}

export function kindOf(value: unknown): Kind | undefined {
  return typeof value === 'object' && value !== null ? (value as { [mark]?: Kind })[mark] : undefined;
}

/** What somebody has called an element or a view. A child that is called "name" stands in the same place. */
export function ownName(owner: object): string | undefined {
  const { name } = owner as { name?: unknown };
  return typeof name === 'string' ? name : undefined;
}

/** True for data maps and for collections, which are data maps of documents. */
export function isDataMap(value: unknown): boolean {
  const kind = kindOf(value);
  return kind === 'datamap' || kind === 'collection';
}
