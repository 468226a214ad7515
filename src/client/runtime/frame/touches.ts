import { Client } from '../namespace.ts';
import type { MainFrame } from './main-frame.ts';

/** Which presses count: not those that belong to a scroll, a gesture or an animation, nor those that hit a popup by chance. */

interface Touch {
  node: Node;
  time: number;
  /** The screen's edge from which the touch comes, as its x. */
  edge?: number | undefined;
}

export interface TouchState {
  lastScroll?: Touch | undefined;
  lastTouch?: Touch | undefined;
  /** Clicks are swallowed from this time on. */
  preventedAt?: number;
  preventListeners?: Map<string, () => void>;
}

/** Milliseconds between a touch or a mouse and a scroll that belong together. */
const touchWindow = 100;
const mouseWindow = 200;

const edgeWidth = 30;
const swipeLength = 60;
const swipeTime = 200;

const now = (): number => Date.now();

export function watchTouches(frame: MainFrame, container: HTMLElement): void {
  const state = frame.touches;
  const listen = <K extends keyof HTMLElementEventMap>(
    type: K,
    listener: (event: HTMLElementEventMap[K], node: Node) => void,
  ): void => {
    const options = { capture: true, passive: true };
    container.addEventListener(type, (event) => listener(event, event.target as Node), options);
  };
  const isInside = (outer: Touch | undefined, node: Node, ms: number): boolean =>
    outer !== undefined && now() - outer.time < ms && outer.node.contains(node);

  listen('scroll', (_, node) => {
    const scroll = { node, time: now() };
    state.lastScroll = scroll;
    const { lastTouch } = state;
    if (lastTouch && now() - lastTouch.time < touchWindow && node.contains(lastTouch.node))
      frame.preventClick();
  });
  listen('touchstart', ({ touches }, node) => {
    state.lastTouch = { node, time: now(), edge: edgeOf(touches) };
    if (isInside(state.lastScroll, node, touchWindow)) frame.preventClick();
  });
  listen('mouseup', (_, node) => {
    if (isInside(state.lastScroll, node, mouseWindow)) frame.preventClick();
  });
  listen('touchmove', ({ changedTouches }) => {
    const { lastTouch } = state;
    if (lastTouch?.edge === undefined || changedTouches.length !== 1) return;
    const distance = Math.abs(changedTouches[0]!.screenX - lastTouch.edge);
    if (distance <= swipeLength || now() - lastTouch.time >= swipeTime) return;
    frame.edgeGesture(lastTouch.edge === 0 ? 'left' : 'right');
    lastTouch.edge = undefined; // one gesture a touch
  });
}

/** The x of the screen's edge where a single finger begins. */
function edgeOf({ length, 0: first }: TouchList): number | undefined {
  if (length !== 1) return undefined;
  if (first!.screenX > screen.width - edgeWidth) return screen.width;
  return first!.screenX < edgeWidth ? 0 : undefined;
}

export function preventClick(state: TouchState, ms: number): void {
  state.preventedAt = Date.now() + ms;
  for (const callback of state.preventListeners?.values() ?? []) callback();
}

export const isClickPrevented = ({ preventedAt }: TouchState, ms: number): boolean =>
  preventedAt !== undefined && Date.now() - preventedAt < ms;

/** The presses that go on up the page, each with the node to whose widget it belongs. */
const taken = new WeakMap<Event, EventTarget | null>();

/** The page's own handlers further up act on the press, too; the widgets there pass it over. */
export const takePress = (event: Event): void => void taken.set(event, event.currentTarget);

/** What a widget that is pressed says of itself. */
export interface Pressed {
  domObj?: HTMLElement;
  debouncingTimeout?: number;
  /** The time stamp of the last click that counted. */
  lastClickTime?: number;
}

/** When does a press count? Whatever can be pressed asks this, for its look as for what it does. */
export function pressCounts(event?: Event, widget?: Pressed): boolean {
  if ((widget?.domObj as HTMLButtonElement | undefined)?.disabled) return false;
  if (Client.mainFrame.isClickPrevented()) return false;
  if (!event) return true;
  const taker = taken.get(event);
  if (taker && taker !== event.currentTarget) return false;
  if (widget && isOnInnerLink(event)) return false;
  if (isFromPointer(event) && isOnNewLayer(event)) return false;
  const { debouncingTimeout = 0, lastClickTime = -Infinity } = widget ?? {};
  const since = event.timeStamp - lastClickTime;
  return event.type === 'dblclick' || since === 0 || since >= debouncingTimeout; // 0: it is the very click
}

/** The link that a press follows. What leads nowhere, or is being written, is none. */
export function pressedLink({ target }: Event): HTMLAnchorElement | undefined {
  const link = (target as Element | null)?.closest<HTMLAnchorElement>('a[href]');
  const leadsAway = link && !link.isContentEditable && !/^(#|javascript:|$)/.test(link.getAttribute('href')!);
  return leadsAway ? link : undefined;
}

/** A link in a widget's text has the press to itself. */
function isOnInnerLink(event: Event): boolean {
  const link = pressedLink(event);
  const node = event.currentTarget as Element;
  return link !== undefined && link !== node && node.contains(link);
}

/** Keys and scripts click too, but at no place. */
export const isFromPointer = (event: Event): boolean => {
  const { clientX, clientY } = event as MouseEvent;
  return clientX !== 0 || clientY !== 0;
};

/** Milliseconds in which a new layer takes no presses: whoever taps twice means what the layer covers now. */
const newFor = 400;

const openings = new WeakMap<Node, number>();

/** A layer opens above the page. What counts is when it shows: a slow phone takes its time to draw it. */
export function noteOpening(layer: HTMLElement): void {
  const note = (): void => void openings.set(layer, performance.now());
  note();
  requestAnimationFrame(note);
  layer.addEventListener('keydown', ignoreHeld, true);
}

/** The key that has opened a layer, or closed the one above it, is often held a moment longer: it answers nothing here. */
function ignoreHeld(event: KeyboardEvent): void {
  const { key, repeat, target } = event;
  const isText = target instanceof HTMLTextAreaElement || (target as HTMLElement).isContentEditable;
  if (!repeat || (key !== 'Escape' && (key !== 'Enter' || isText))) return;
  event.preventDefault();
  event.stopPropagation();
}

function isOnNewLayer({ target, timeStamp }: Event): boolean {
  for (let node = target as Node | null; node; node = node.parentNode) {
    const openedAt = openings.get(node);
    if (openedAt !== undefined) return timeStamp - openedAt < newFor;
  }
  return false;
}

/** What was last touched or scrolled may have left the page. */
export function forgetDetached(state: TouchState): void {
  if (!state.lastScroll?.node.isConnected) state.lastScroll = undefined;
  if (!state.lastTouch?.node.isConnected) state.lastTouch = undefined;
}
