import 'material-design-lite/dist/material.js';
import { Client } from '../runtime/namespace.ts';
import { make } from '../ui/make.ts';

/** The scripts of the material kit, which give nodes a behaviour by their classes. */

interface ComponentHandler {
  upgradeElement(node: HTMLElement): void;
  upgradeElements(nodes: HTMLCollection): void;
  downgradeElements(nodes: HTMLElement[]): void;
}
const { componentHandler: kit } = globalThis as unknown as { componentHandler: ComponentHandler };

document.documentElement.classList.add('mdl-js'); // what the kit's sheet asks for; it sets it while the page loads only

/** What the kit hears from outside its nodes, by the node for which it listens. */
const heard = new WeakMap<HTMLElement, AbortController>();

/** A layout that lacks a part is told to the server; the rest of the screen goes on without what the kit would have added. */
export function upgrade(node: HTMLElement): void {
  const upgraded = node.dataset['upgraded'] ?? '';
  // The kit draws circles into buttons alone. Elsewhere it would look for them at each press, and fail.
  if (node.matches('.mdl-js-ripple-effect:not(.mdl-js-button)') && !upgraded.includes('MaterialRipple')) {
    node.dataset['upgraded'] = `${upgraded},MaterialRipple`;
  }
  try {
    if (node.classList.contains('mdl-js-layout')) upgradeLayout(node);
    else if (node.classList.contains('mdl-js-tabs')) upgradeTabs(node);
    else if (node.matches('table.mdl-data-table--selectable')) upgradeTable(node);
    else kit.upgradeElement(node);
  } catch (error) {
    Client.mainFrame.failures.push(error);
  }
}

const page = {
  addEventListener: window.addEventListener.bind(window),
  matchMedia: window.matchMedia.bind(window),
};

/** A layout listens to the window and to the screen's width, and never stops, which would keep its nodes for good. */
function upgradeLayout(node: HTMLElement): void {
  const life = new AbortController();
  heard.set(node, life);
  const { signal } = life;
  const matchMedia = (query: string): MediaQueryList => {
    const list = page.matchMedia(query);
    list.addListener = (listener) => list.addEventListener('change', listener as EventListener, { signal });
    return list;
  };
  const addEventListener = (type: string, listener: EventListener): void =>
    page.addEventListener(type, listener, { signal });
  Object.assign(window, { addEventListener, matchMedia });
  try {
    kit.upgradeElement(node);
  } finally {
    Object.assign(window, page);
  }
}

/** Tabs that lie in a panel of others are not theirs: the kit would let them hide the panel that holds them. */
function upgradeTabs(node: HTMLElement): void {
  const isOwn = (one: globalThis.Element): boolean => one.closest('.mdl-js-tabs') === node;
  const querySelectorAll = (selector: string): globalThis.Element[] =>
    [...Element.prototype.querySelectorAll.call(node, selector)].filter(isOwn);
  Object.assign(node, { querySelectorAll });
  try {
    kit.upgradeElement(node);
  } finally {
    Reflect.deleteProperty(node, 'querySelectorAll');
  }
}

/**
 * The kit begins with a box in the head that stands for all rows. A table without a head has one just for that time. One that
 * becomes selectable later is known to the kit already.
 */
function upgradeTable(node: HTMLElement): void {
  const head = node.querySelector('th') ? undefined : make('thead', '', make('tr', '', make('th')));
  if (head) node.prepend(head);
  const known = componentsOf(node).MaterialDataTable;
  if (known) known.init();
  else kit.upgradeElement(node);
  if (!head) return;
  downgrade(head);
  head.remove();
}

/** For what the kit itself has put into a node: circles at tabs, boxes at the rows of a table. */
export const upgradeInside = (node: HTMLElement): void => kit.upgradeElements(node.children);

/** The kit keeps all nodes that it has upgraded until it is told that they go. */
export function downgrade(node: HTMLElement): void {
  const nodes = [node, ...node.querySelectorAll<HTMLElement>('[data-upgraded]')];
  for (const one of nodes) heard.get(one)?.abort();
  kit.downgradeElements(nodes);
}

/** What the kit attaches to a node, and what the widgets call of it. */
export interface Components {
  MaterialTextfield?: { change(text: string): void; checkDirty(): void; checkValidity(): void };
  MaterialSlider?: { change(): void };
  MaterialCheckbox?: Toggle;
  MaterialRadio?: Toggle;
  MaterialIconToggle?: Toggle;
  MaterialSwitch?: Toggle;
  MaterialMenu?: Menu;
  MaterialProgress?: { setProgress(percent: number): void; setBuffer(percent: number): void };
  MaterialSnackbar?: { showSnackbar(message: object): void };
  MaterialDataTable?: { init(): void; createCheckbox_(row: HTMLElement): HTMLElement };
}

/** A switch is on or off; the others are checked or not. */
export interface Toggle {
  enable(): void;
  disable(): void;
  check?(): void;
  uncheck?(): void;
  on?(): void;
  off?(): void;
}

export interface Menu {
  /** Where the menu opens. */
  forElement_?: HTMLElement;
  /** Draws what lies behind the items. */
  outline_: HTMLElement;
  handleForClick_(event?: object): void;
  handleForKeyboardEvent_(event: Event): void;
  readonly boundItemClick_: (event: Event) => void;
  readonly boundItemKeydown_: (event: Event) => void;
  show: (this: Menu, event?: object) => void;
  hide: (this: Menu) => void;
}

export const componentsOf = (node: HTMLElement): Components => node as Components;
