import { AltContainer } from '../base/alt/alt-container.ts';
import type { Element, Parent } from '../runtime/element/element.ts';
import { Client } from '../runtime/namespace.ts';
import { clearClasses, elementOf, upwards } from './nodes.ts';

/** The marks of what is selected. The environment decides on them, and a rectangle that is drawn. */

const marks = { selected: 'hilightClass', shown: 'element-hidden-highlighted' };

export const highlighted = (): HTMLElement[] => [
  ...document.querySelectorAll<HTMLElement>(`.${marks.selected}`),
];

/** Some widgets stand in an outer node, which bears the mark but not their id. */
export const namedNode = (node: HTMLElement): globalThis.Element =>
  (!node.id && [...node.children].find(({ id }) => id)) || node;

export function hilightObj(element: Element, on: boolean): void {
  if (!element.domObj) return;
  if (on && highlighted().length < 2) showPages(element);
  element.getRootObject().classList.toggle(marks.selected, on);
  for (const each of upwards(element)) {
    if (on) showHidden(each);
    else hideAgain(each);
  }
  element.hilighted = on;
}

/** Brings up the pages that hold the element. */
function showPages(element: Element): void {
  let page: Parent = element;
  for (let at = element.parent as Parent | undefined; at; page = at, at = at.parent) {
    if (!(at instanceof AltContainer)) continue;
    const place = at.elements!.indexOf(page);
    if (place >= 0 && place !== at.selectedPage) at.updateElement({ selectedPage: place });
  }
}

function showHidden(element: Element): void {
  if (element.visible !== false) return;
  element.updateElement({ visible: true, forhighlight: true });
  element.domObj.classList.add(marks.shown);
}

function hideAgain(element: Element): void {
  if (element.visible !== true || !element.domObj.classList.contains(marks.shown)) return;
  element.updateElement({ visible: false });
  element.domObj.classList.remove(marks.shown);
}

export function clearHilight(): void {
  for (const element of Object.values(Client.eleMap)) if (element['hilighted']) element['hilighted'] = false;
  unmark();
  for (const node of document.querySelectorAll(`.${marks.shown}`)) {
    const element = elementOf(node);
    if (element) hideAgain(element);
    node.classList.remove(marks.shown);
  }
  clearClasses('widget-selected', 'subwidget-selected');
}

/** Takes the marks away, but not what the elements know of them. */
export const unmark = (): void => clearClasses(marks.selected);
