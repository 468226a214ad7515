import type { Element, PropertySet } from '../runtime/element/element.ts';

/** How a widget takes `className` whose own class stands before those of the screen. */
export const ownClass =
  (own: string) =>
  (_widget: Element, names: string | undefined, set: PropertySet): void => {
    set['className'] = names ? `${own} ${names}` : own;
  };
