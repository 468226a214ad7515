import type { UiEvent } from '../../../shared/wire/ui-event.ts';
import { abs, absStyle, requireAbs } from '../addresses.ts';
import { Client } from '../namespace.ts';
import { dashed } from '../style-names.ts';
import { afterUpdate, editorProperties, keepChildren } from './editing.ts';
import type { Element, PropertySet } from './element.ts';
import type { Tooltip } from './errors.ts';
import { isMasked } from './masking.ts';
import { isScript } from './script-address.ts';
import { applyVisibility, hide } from './visibility.ts';

/** Applies property sets to widgets. What nobody has taken out of a set is written to the widget's page node. */

/** Keys that are never written to the page node. */
export const excludedProp = new Set([
  'name',
  'ds',
  'clid',
  'visible',
  'animations',
  'pid',
  'children',
  'events',
  'class',
  'startHidden',
]);

/** Keys that say how to apply the others. */
const qualifiers = new Set(['fromanim', 'forhighlight']);

const texts = new Set(['innerText', 'textContent', 'innerHTML']);

export function updateElement(element: Element, set: PropertySet): void {
  if (!element.domObj) return;
  element.purgeMyProp(set);
  if ('ds' in set) element.ds = Boolean(set['ds']);
  const isEditing = Client.mainFrame.isEditing();
  if (isEditing) keepChildren(element, set);
  for (const name of Object.keys(set)) {
    if (excludedProp.has(name) || qualifiers.has(name) || (isEditing && name === 'id')) continue;
    if (name !== 'errorText') applyProperty(element, name, set);
  }
  // It is about the value that came with it.
  if ('errorText' in set) element.setError(String(set['errorText'] ?? ''), true);
  if (set['animations']) {
    element.attachAnimations(set['animations'] as string[]);
    delete set['animations'];
  }
  if (set['startHidden'] && element.enterTrigger && set['visible'] === true) {
    set['visible'] = false;
    element.startHidden = true;
  }
  const { visible } = set;
  if (visible !== undefined && visible !== element.visible) applyVisibility(element, Boolean(visible));
  if (isEditing || element.hilightObj || element.widgetLevel === 1) afterUpdate(element, set);
}

function applyProperty(element: Element, name: string, set: PropertySet): void {
  const value = set[name];
  switch (name) {
    case 'exception':
      throw value;
    case 'rownum':
      if (value !== element.rownum) element.setRownum(value as number);
      return;
    case 'usePopupError':
    case 'debouncingTimeout':
    case 'animate':
    case 'enabled':
    case 'opens':
      element[name] = value as never;
      return;
    case 'tooltip':
      return element.addTooltip(value as Tooltip);
    case 'rowpos':
      element.rowPosition = value as number;
      return;
    case 'style':
      return applyStyle(element, set);
    case 'className':
      return setClasses(element, value as string);
    default:
      if (Object.hasOwn(editorProperties, name)) editorProperties[name]!(element, value);
      else writeProperty(element, name, set);
  }
}

/** Classes that stand for other properties. */
const isMark = (name: string): boolean =>
  /^(element-invalid$|hint--|container-(horizontal|vertical|absolute|table)$)/.test(name);

/** Replaces the classes of a widget's node, but for those that stand for its error, tooltip or layout, or that others set. */
export function setClasses(
  { domObj, foreignClasses }: { domObj: HTMLElement; foreignClasses?: readonly string[] | undefined },
  classes: string,
): void {
  const isKept = (name: string): boolean => isMark(name) || foreignClasses?.includes(name) === true;
  const marks = domObj.className ? [...domObj.classList].filter(isKept) : [];
  domObj.className = classes ?? '';
  if (marks.length) domObj.classList.add(...marks);
}

function writeProperty(element: Element, name: string, set: PropertySet): void {
  const { domObj } = element;
  if (name === 'innerHTML' && Client.resourceHome) set[name] = absResources(String(set[name] ?? ''));
  if (isMasked(element, name)) element.handleDS(name, set);
  const value = set[name];
  const isText = texts.has(name);
  if (isText) writeText(domObj, value, name);
  else if (name === 'href') writeAddress(element, value);
  // Another client may have reported what a page node only tells, such as its size: that is passed over.
  else Reflect.set(domObj, name, name === 'src' && typeof value === 'string' ? abs(value) : value);
  if (value === null && domObj.hasAttribute(name)) domObj.removeAttribute(name); // it would be the word "null", or a 0
  if (element.changeTrigger && isText) element.onAnimationTrigger(undefined, 'change');
}

/** Without an address a link leads nowhere: an empty one would load the whole page anew. */
function writeAddress(element: Element, address: unknown): void {
  const { domObj } = element;
  if (!address || isScript(element, String(address))) domObj.removeAttribute('href');
  else domObj.setAttribute('href', abs(String(address))); // also where no link is now, but may be one later
}

/** A text takes the place of all that a node holds, but for the button by which the keyboard presses it. */
export function writeText(node: HTMLElement, text: unknown, name = 'innerText'): void {
  const first = node.firstElementChild;
  Reflect.set(node, name, text);
  if (first?.className === 'press') node.prepend(first);
}

/** Quoted addresses of the app's resources inside a text of markup, made absolute. */
const absResources = (markup: string): string =>
  markup.replace(
    /(["'])([^"']*\/resources\/[^"']*)(["'])/g,
    (_, open: string, address: string, end: string) => {
      return open + abs(address) + end;
    },
  );

function applyStyle(element: Element, set: PropertySet): void {
  const root = element.getRootObject();
  const { style: given, fromanim } = set;
  const style = typeof given === 'string' ? parseStyle(given) : (given as Record<string, unknown> | null);
  const target = (fromanim ? root : element.domObj).style;
  const isHidden = element.visible === false && root.style.display === 'none'; // some widgets hide in another way
  if (!style || (!fromanim && Client.mainFrame.isEditing())) {
    target.cssText = style ? '' : String(given ?? '');
    if (isHidden) hide(element); // what hid the element has gone with the rest
  }
  if (!style) return;
  set['style'] = style;
  for (const [name, entry] of Object.entries(style)) {
    const value = requireAbs(name) ? absStyle(String(entry ?? '')) : entry;
    if (name === 'display' && isHidden && target === root.style && !(fromanim && value === 'none')) {
      element.oldDisplay = String(value ?? ''); // shown again, the element gets it
    } else if (typeof value === 'string' && value.indexOf('!important') > 0) {
      target.setProperty(dashed(name), value.replace('!important', '').trim(), 'important');
    } else Reflect.set(target, name, value ?? '');
  }
}

/** A style that is a record as JSON text; nothing for CSS text. */
function parseStyle(text: string): Record<string, unknown> | undefined {
  try {
    const style: unknown = text && JSON.parse(text);
    return typeof style === 'object' && style !== null ? (style as Record<string, unknown>) : undefined;
  } catch {
    return undefined;
  }
}

export function purgeMyProp(set: PropertySet): void {
  const clients = set['clid'] as Record<string, string> | undefined;
  for (const name in clients) if (clients[name] === Client.id) delete set[name];
}

export function reportsOf(element: Element, names: string[]): UiEvent[] {
  const own = element as unknown as Record<string, unknown>;
  const node = element.domObj as unknown as Record<string, unknown>;
  return names.map((name) => ({
    obj: element.id,
    id: 'chgProp',
    content: { name, value: own[name] === undefined ? node[name] : own[name], clid: Client.id },
  }));
}

export interface AutomationOptions {
  propName: string;
  propValue?: unknown;
  events?: string[];
  domObj?: HTMLElement;
}

export function setProperty(element: Element, options: AutomationOptions): void {
  const { propName: name, propValue, events = [], domObj: node = element.domObj } = options;
  if (!name || !node) return;
  const types = [...events];
  if ((node as unknown as Record<string, unknown>)[`on${name}`]) types.push(name);
  else if (name === 'value' || name === 'checked') element.updateElement({ [name]: propValue || '' });
  else return;
  for (const type of types) node.dispatchEvent(new Event(type, { bubbles: true, cancelable: true }));
}

export function defaultProperty(node?: HTMLElement): string | undefined {
  if (!node) return undefined;
  if (node.matches('input') || node.querySelector('input')) return 'value';
  return node.matches('img') || node.querySelector('img') ? 'src' : 'innerText';
}

export function changeTag(element: Element, tag: string): void {
  const { domObj: old } = element;
  if (old.tagName.toLowerCase() === tag.toLowerCase()) return;
  const node = document.createElement(tag);
  node.append(...old.childNodes);
  if (old.className) node.className = old.className;
  if (old.hasAttribute('style')) node.setAttribute('style', old.getAttribute('style')!);
  node.id = old.id;
  if (old.isConnected) old.replaceWith(node);
  element.domObj = node;
}
