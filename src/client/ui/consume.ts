import type { Element, PropertySet } from '../runtime/element/element.ts';

/**
 * What a widget does with its own properties, in the order in which they are applied. `P` is the interface that the
 * screens of the server side use for the same widget.
 */
export type PropertyTable<W extends Element, P> = {
  readonly [N in keyof P]?: (widget: W, value: P[N], set: PropertySet) => void;
};

/**
 * Applies the properties that a widget knows and takes them out of the set, so that the rest can go to its base class. A
 * handler that wants the base class to see its property too writes it back into the set.
 */
export function consume<W extends Element, P>(widget: W, set: PropertySet, table: PropertyTable<W, P>): void {
  widget.purgeMyProp(set);
  for (const name in table) {
    if (!Object.hasOwn(set, name)) continue;
    const value = set[name] as P[typeof name];
    delete set[name];
    table[name]!(widget, value, set);
  }
}
