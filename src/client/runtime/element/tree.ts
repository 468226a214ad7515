import type { Insertion, ViewConfig } from '../../../shared/wire/element-config.ts';
import { Client } from '../namespace.ts';
import { View } from '../view.ts';
import { Element, type Parent, type WidgetDefinition } from './element.ts';

/** How elements hold, insert, move, remove and close their children. */

const isInsertion = (definition: object): definition is Insertion => 'child' in definition;

const isViewConfig = (definition: object): definition is ViewConfig =>
  (definition as { type?: unknown }).type === 'view' && 'elements' in definition;

export function createChildren(element: Element, { children }: WidgetDefinition): void {
  if (!children) return;
  element.elements = [];
  for (const definition of children) {
    if (isInsertion(definition)) element.insertBefore(definition);
    else element.elements.push(element.view.createElement(definition, element, element.view));
  }
}

/** Makes a subview in an element or view; an id given with it takes the place of its own. */
export function insertSubview(parent: Parent, definition: ViewConfig, id?: string): View {
  const subview = new View(definition, parent);
  if (id) {
    delete Client.eleMap[subview.id];
    subview.id = id;
    Client.eleMap[id] = subview as never;
  }
  return subview;
}

/** The outermost nodes of a child: a subview has those of its own children. */
export const rootNodes = (child: Parent): HTMLElement[] =>
  child instanceof View ? child.elements.flatMap(rootNodes) : [child.getRootObject()];

export function insertBefore(element: Element, content: Insertion): Parent | undefined {
  const { child: definition, sib, id } = content;
  const { req } = definition as Partial<ViewConfig>;
  if (req && !Client.mainFrame.loadRequirements(req)) return undefined;
  const children = (element.elements ??= []);
  let child: Parent;
  if (isViewConfig(definition)) child = insertSubview(element, definition, id);
  else {
    const place = children.findIndex((known) => known.id === definition.id);
    if (place >= 0) child = children.splice(place, 1)[0]!;
    else {
      definition['startHidden'] = true;
      child = element.view.createElement(definition, element, element.view);
    }
  }
  const place = placeBefore(children, child, sib);
  if (place >= 0) element.onPositionChildObject(place);
  if (child instanceof Element) showStartHidden(child);
  return child;
}

/** Puts a child before its sibling, in the list and in the page; without a sibling it goes last. */
export function placeBefore(children: Parent[], child: Parent, sib?: string): number {
  const place = sib === undefined ? -1 : children.findIndex(({ id }) => id === sib);
  const sibling = children[place];
  if (!sibling) {
    children.push(child);
    return -1;
  }
  children.splice(place, 0, child);
  const [first] = rootNodes(sibling);
  if (first?.parentNode) for (const node of rootNodes(child)) first.before(node);
  return place;
}

/** Lets an element that was made hidden come in with its animation. */
export function showStartHidden(element: Element): void {
  if (!element.startHidden) return;
  element.startHidden = false;
  element.updateElement({ visible: true });
}

export function removeChild(element: Element, id: string, triggerAnimation?: boolean): void {
  const child = element.elements?.find((known) => known.id === id);
  if (!child) return;
  child.close(true, triggerAnimation);
  element.elements!.splice(element.elements!.indexOf(child), 1);
}

export function close(element: Element, firstLevel?: boolean, triggerAnimation?: boolean): void {
  element.parent.onRemoveChildObject(element); // containers find the node still in its place
  for (const child of [...(element.elements ?? [])]) child.close(false);
  delete Client.eleMap[element.id];
  for (const release of element.releases ?? []) release();
  delete element.releases;
  const root = element.getRootObject();
  if (firstLevel && root?.isConnected) {
    const animated = element.animate !== false;
    if (animated && element.removeTrigger && triggerAnimation)
      element.onAnimationTrigger(undefined, 'remove');
    else if (animated && element.exitTrigger) {
      element.removeElement = true;
      element.onAnimationTrigger(undefined, 'exit');
    } else root.remove();
  }
  clearTimeout(element.focusTimeout);
  element.focusTimeout = undefined;
}

export function getElements(element: Parent, type?: abstract new (...args: any[]) => unknown): Parent[] {
  const below = (element.elements ?? []).flatMap((child) => getElements(child, type));
  return !type || element instanceof type ? [element, ...below] : below;
}

/** What the walk up the tree reads of elements and views alike. */
interface Ancestor {
  parent?: Parent;
  visible?: boolean;
  rowCount?: number;
}

export function isVisible(element: Element): boolean {
  if (element.visible !== true) return false;
  let at: Ancestor | undefined = element.parent;
  while (at) {
    if (at.visible === false) return false;
    at = at.parent;
  }
  return true;
}

/** A virtual list box places its rows itself. */
interface ListBox extends Element {
  moveToListPosition(element: Element): void;
}

export function updateListPosition(element: Element): void {
  let at: Ancestor | undefined = element.parent;
  while (at && !at.rowCount) at = at.parent;
  if (at) (at as unknown as ListBox).moveToListPosition(element);
}
