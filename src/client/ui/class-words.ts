import type { Element, PropertySet } from '../runtime/element/element.ts';

/**
 * Families whose looks come from a kit of class names: a widget's classes are made anew from its fields, as a whole,
 * whenever one of the properties that they follow comes.
 */

/** A class, or what makes one (or several, or none) of the widget's fields and of its place in the page. */
type Word<P, Place> = string | ((fields: Partial<P>, at: Place) => string | number | boolean | undefined);

export interface Look<P, Place = undefined> {
  /** In the order in which they stand at the node. */
  words: readonly Word<P, Place>[];
  /** The properties that the classes follow. */
  styling?: readonly (keyof P & string)[];
  /** The widget's other own properties, which it only remembers. */
  kept?: readonly (keyof P & string)[];
}

/** A class for a property with a value: the value stands at the end of the class. */
export const ending = <P, N extends keyof P>(
  start: string,
  name: N,
): ((fields: Partial<P>) => string | false) => {
  return ({ [name]: value }) => Boolean(value) && `${start}${String(value)}`;
};

/** A class that stands there while a property is set. */
export const when = <P, N extends keyof P>(
  name: N,
  word: string,
): ((fields: Partial<P>) => string | false) => {
  return ({ [name]: value }) => Boolean(value) && word;
};

export const wordsOf = <P, Place>({ words }: Look<P, Place>, fields: Partial<P>, at: Place): string =>
  words
    .map((word) => (typeof word === 'function' ? word(fields, at) : word))
    .filter(Boolean)
    .join(' ');

/** Takes properties out of the set into the widget's fields; true when there was one. */
export function takeFields(widget: Element, set: PropertySet, names: readonly string[] = []): boolean {
  let taken = false;
  for (const name of names) {
    if (!Object.hasOwn(set, name)) continue;
    Reflect.set(widget, name, set[name]);
    delete set[name];
    taken = true;
  }
  return taken;
}

/** True during the first update, when the widget's node is not yet in the page. */
export const isNew = (widget: Element): boolean => !widget.getRootObject().parentNode;
