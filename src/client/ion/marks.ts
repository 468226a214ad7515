import type { Element } from '../runtime/element/element.ts';

/** Properties that show as empty attributes, by which the style sheets know them. */

/** The value names the attribute; that of the former value goes. */
export const named =
  (property: string, attribute: (value: string) => string = String) =>
  (widget: Element, value: unknown): void => {
    const { domObj } = widget;
    const own = widget as unknown as Record<string, unknown>;
    const nameOf = (one: unknown): string => attribute(String(one));
    if (own[property]) domObj.removeAttribute(nameOf(own[property]));
    own[property] = value;
    if (value) domObj.setAttribute(nameOf(value), '');
  };

/** The property is on or off, and so is the attribute. */
export const flag =
  (attribute: string) =>
  ({ domObj }: Element, on: unknown): void =>
    void domObj.toggleAttribute(attribute, Boolean(on));
