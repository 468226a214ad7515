import type { Element } from '../../runtime/element/element.ts';
import { tween } from '../../runtime/animation/tween.ts';
import { findElemPos } from '../../runtime/lookups.ts';
import { appContainer, Client } from '../../runtime/namespace.ts';
import { later, owned } from '../../runtime/element/owned.ts';
import { changeOf } from '../../ui/report.ts';
import type { Container } from './container.ts';
import { columnsOf } from './list-window.ts';
import { mayTakeFocus } from './row-focus.ts';

/** Brings records into view, also those that arrive a little later than the request. */

const tryAgainAfter = 100;
const recordTries = 20;
const scrollTries = 16;

/** Brings the new current record into view, and the focus with it when the keyboard has asked for it. */
export function changePosition(container: Container, position: number | null): void {
  const { position: previous } = container;
  container.position = position;
  const settled = (): boolean => {
    if (!container.setPosition()) return false;
    if (!container.handleFocus) return true;
    const done = !mayTakeFocus(container) || container.setFocus(previous ?? undefined);
    if (done) container.handleFocus = false;
    return done;
  };
  const attempt = (tries: number): void => {
    container.stopLocating = later(container, tries === 0 ? 0 : tryAgainAfter, () => {
      if (!settled() && tries < recordTries) attempt(tries + 1);
    });
  };
  container.stopLocating?.();
  attempt(0);
}

interface Place {
  node: HTMLElement;
  top: number;
  height: number;
}

/** Where a record stands in the node that scrolls it. */
export function placeOf(container: Container, record: number | null | undefined): Place | undefined {
  const { domObj, list } = container;
  if (list) {
    if (!list.metrics) return undefined;
    const { recordHeight: height } = list.metrics;
    return { node: domObj, top: Math.floor((record ?? 0) / columnsOf(list.metrics)) * height, height };
  }
  // The rows are the children that bear the same name as their neighbours.
  const children = (container.elements ?? []) as Element[];
  const pair = children.find((child, place) => place > 0 && child.name === children[place - 1]!.name);
  const row = pair && children.filter(({ name }) => name === pair.name)[record ?? -1];
  if (!row) return undefined;
  const node = scrollingNode(domObj);
  const { top, bottom } = findElemPos(row.getRootObject(), node, true);
  return { node, top: top - node.clientTop, height: bottom - top };
}

function scrollingNode(start: HTMLElement): HTMLElement {
  const end = appContainer();
  for (let node: HTMLElement | null = start; node; node = node.parentElement) {
    if (getComputedStyle(node).overflowY !== 'visible') return node;
    if (node === end) break;
  }
  return start;
}

export function setPosition(container: Container, record?: number): boolean {
  const place = placeOf(container, record ?? container.position);
  if (!place) return false;
  const { node, top, height } = place;
  const { scrollTop, clientHeight } = node;
  if (record !== undefined) {
    scrollTo(container, { node, top, silent: true });
  } else if (top + height > scrollTop + clientHeight) {
    container.scrollWithAnimation(node, top + height - clientHeight);
  } else if (top < scrollTop) container.scrollWithAnimation(node, top);
  return true;
}

/** A scroll on request. */
export interface ScrollRequest {
  node: HTMLElement;
  top: number;
  /** The list box need not ask for the records that come into view. */
  silent?: boolean;
}

export interface WaitingScroll {
  stop: () => void;
  /** What it waits for. */
  block: string;
}

/** Scrolls as soon as the container is in the page and rests. A later request takes the place of one that waits. */
export function scrollTo(container: Container, request: ScrollRequest, tries = 0): void {
  const { waitingScroll } = container;
  waitingScroll?.stop();
  const block = blockOf(container.domObj, waitingScroll?.block);
  container.waitingScroll = undefined;
  if (block === undefined) perform(container, request);
  else if (tries < scrollTries) {
    const stop = later(container, tryAgainAfter, () => scrollTo(container, request, tries + 1));
    container.waitingScroll = { stop, block };
  }
}

function perform(container: Container, { node, top, silent }: ScrollRequest): void {
  const { list, scrollDuration = 0 } = container;
  const end = node.scrollHeight - node.clientHeight;
  const target = Math.max(Math.min(top, end), 0);
  if (top > end) Client.mainFrame.sendEvents([changeOf(container, 'scrollTop', end)]);
  container.stopScroll?.();
  const from = node.scrollTop;
  // A scroll that moves nothing raises no event, and the flag would swallow the next real update.
  if (silent && list && Math.abs(target - from) >= 1) list.skipsUpdate = true;
  if (scrollDuration > 0 && container.animate !== false) {
    const step = (value: number): void => void (node.scrollTop = value);
    const stop = tween({ from, to: target, duration: scrollDuration, easing: 'easeTo', step });
    container.stopScroll = owned(container, stop);
  } else node.scrollTop = target;
}

/** What keeps a node from scrolling now: being away or hidden (the empty text), or a transition not seen before. */
function blockOf(start: HTMLElement, known: string | undefined): string | undefined {
  const end = appContainer();
  for (let node: HTMLElement | null = start; node !== end; node = node.parentElement) {
    if (!node || node.style.display === 'none') return '';
    if (!node.style.transitionProperty) continue;
    const { transition } = getComputedStyle(node);
    if (transition && transition !== known) return transition;
  }
  return undefined;
}
