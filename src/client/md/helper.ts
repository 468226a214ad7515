import type { MDCommon } from '../../shared/widgets/md/common.ts';
import type { Element, PropertySet } from '../runtime/element/element.ts';
import { owned } from '../runtime/element/owned.ts';
import { setClasses } from '../runtime/element/properties.ts';
import { Client } from '../runtime/namespace.ts';
import { hide } from '../runtime/element/visibility.ts';
import { isNew, takeFields, wordsOf, type Look } from '../ui/class-words.ts';
import { make } from '../ui/make.ts';
import { retag } from '../ui/retag.ts';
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

/** How the kit says what becomes of a widget while the page runs. */
const isState = (name: string): boolean => /^(is|has)-|--(active|ignore-events)$/.test(name);

/**
 * Takes a widget's own properties and makes its classes anew when one of them came; then it is true, and the rest is the
 * base's. The states that the kit has set stay: without them a drawer would close, and tabs would show all their panels.
 */
export function applyLook<P extends MDCommon>(
  widget: Element,
  set: PropertySet,
  look: Look<P, Place>,
  domObj: HTMLElement = widget.domObj,
): boolean {
  widget.purgeMyProp(set);
  if ('innerText' in set || 'innerHTML' in set) keepCircles(domObj);
  const own = ` ${(widget as Partial<MDCommon>).className ?? ''} `;
  const due = updateElement(set, widget);
  const changed = takeFields(widget, set, look.styling);
  takeFields(widget, set, look.kept);
  if (!due && !changed) return false;
  const words = wordsOf(look, widget as unknown as Partial<P>, placeOf(widget));
  const states = [...domObj.classList].filter((name) => isState(name) && !own.includes(` ${name} `));
  const { foreignClasses } = widget;
  setClasses({ domObj, foreignClasses }, [words, ...states, updateClass(widget)].filter(Boolean).join(' '));
  return true;
}

/** The circles that the kit draws at each press lie over all else in a node, also when a new text takes the place of that. */
function keepCircles(node: HTMLElement): void {
  const [circles] = node.querySelectorAll(':scope > [class*=ripple-container]');
  if (circles) queueMicrotask(() => node.append(circles));
}

/** A widget that shows an icon behind what it holds when the icon comes. */
interface Iconed extends Element {
  icon?: string;
  iconObj?: HTMLElement | undefined;
}

export function showIcon(widget: Iconed): void {
  if (!widget.icon) {
    widget.iconObj?.remove();
    widget.iconObj = undefined;
    return;
  }
  const node = (widget.iconObj ??= make('i', 'material-icons'));
  if (!node.parentNode) {
    keepCircles(widget.domObj);
    widget.domObj.append(node); // a new text may have taken its place
  }
  node.textContent = widget.icon;
}

/** Lets the kit work with a widget that stands in the page, or with a node around it, until it closes. */
export function upgraded(widget: Element, around?: HTMLElement): void {
  upgrade(around ?? widget.domObj);
  owned(widget, () => downgrade(around ?? widget.domObj));
  hideOutside(widget);
}

/** The kit may have put a hidden widget into a node of its own, which then hides in its place. */
export function hideOutside(widget: Element): void {
  if (widget.visible !== false || widget.getRootObject().style.display === 'none') return;
  widget.domObj.style.display = widget.oldDisplay ?? '';
  hide(widget);
}

/** The node that the kit has put around a widget's own, known by its class; until then the widget's own. */
export function wrapperOf({ domObj }: Element, className: string): HTMLElement {
  const { parentElement: outer } = domObj;
  return outer?.classList.contains(className) ? outer : domObj;
}

/** Gives a widget another kind of page node, with which the kit goes on. */
export function retagged(widget: Element, tag: string): void {
  if (widget.domObj.localName === tag.toLowerCase()) return;
  downgrade(widget.domObj);
  retag(widget, tag);
  upgrade(widget.domObj);
}
