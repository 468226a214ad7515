import type { MDCommon } from '../../shared/widgets/md/common.ts';
import type { Element, PropertySet } from '../runtime/element/element.ts';
import { owned } from '../runtime/element/owned.ts';
import { setClasses } from '../runtime/element/properties.ts';
import { Client } from '../runtime/namespace.ts';
import { isNew, takeFields, wordsOf, type Look } from '../ui/class-words.ts';
import { downgrade, upgrade } from './kit.ts';
import { getFooterType, placeOf, type Place } from './place.ts';

const common = [
  'ripple',
  'shadow',
  'backColor',
  'textColor',
  'className',
  'icon',
  'fullWidth',
  'screenSize',
] as const satisfies (keyof MDCommon)[];

/** Takes the properties that all widgets of the family have; true when the widget's classes have to be made. */
function updateElement(set: PropertySet, widget: Element): boolean {
  const first = isNew(widget);
  return takeFields(widget, set, common) || first;
}

/** The classes that all widgets of the family have, each with a blank behind it, and then those of the screen. */
function updateClass(widget: Element): string {
  const { ripple, shadow, backColor, textColor, screenSize, className } = widget as Partial<MDCommon>;
  const words = [
    shadow && `mdl-shadow--${shadow}dp`,
    ripple && 'mdl-js-ripple-effect',
    backColor && `mdl-color--${backColor}`,
    textColor && `mdl-color-text--${textColor}`,
    (screenSize === 'large' || screenSize === 'small') && `mdl-layout--${screenSize}-screen-only`,
  ];
  return words.flatMap((word) => (word ? `${word} ` : [])).join('') + (className || '');
}

/** What scripts that come later find as `MDHelper` of `Client`. Widgets of the family import the functions themselves. */
export const MDHelper = { updateElement, updateClass, getFooterType };
Client['MDHelper'] = MDHelper;

/**
 * Takes a widget's own properties and makes its classes anew when one of them came; then it is true, and the rest is the
 * base's. What the kit has added to the classes goes, unless the widget names it.
 */
export function applyLook<P extends MDCommon>(
  widget: Element,
  set: PropertySet,
  look: Look<P, Place>,
): boolean {
  widget.purgeMyProp(set);
  const due = updateElement(set, widget);
  const changed = takeFields(widget, set, look.styling);
  takeFields(widget, set, look.kept);
  if (!due && !changed) return false;
  const words = wordsOf(look, widget as unknown as Partial<P>, placeOf(widget));
  setClasses(widget, `${words} ${updateClass(widget)}`.trim());
  return true;
}

/** Lets the kit work with a widget that stands in the page, until it closes. */
export function upgraded(widget: Element, node: HTMLElement = widget.domObj): void {
  upgrade(node);
  owned(widget, () => downgrade(node));
}
