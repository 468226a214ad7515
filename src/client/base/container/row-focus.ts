import type { Element, Parent } from '../../runtime/element/element.ts';
import { isInput } from '../../runtime/element/focus.ts';
import { setCursorPos } from '../../runtime/keys.ts';
import { elementOfNode, isFirstFocusableNode, isLastFocusableNode } from '../../runtime/lookups.ts';
import { focusIsLost } from '../../ui/hold-focus.ts';
import type { Container } from './container.ts';
import { columnsOf, linesOf } from './list-window.ts';

/** The keyboard in a list of records: keys move the server's current record, and the focus follows it. */

const rowAt = ({ elements = [] }: Container, record: unknown): Element | undefined =>
  (elements as Element[]).find(({ rownum }) => rownum !== undefined && rownum === record);

const rowWithFocus = ({ elements = [] }: Container): Element | undefined =>
  (elements as Element[]).find((row) => row.getRootObject().contains(document.activeElement));

export function getElementToFocus(container: Container): Element | undefined {
  if (!container.domObj.contains(document.activeElement)) return undefined;
  const { position } = container;
  return position === undefined || position === null ? rowWithFocus(container) : rowAt(container, position);
}

function focusAt(child: Parent | undefined, caret: 'start' | 'end'): void {
  if (!child) return;
  const field = child.domObj as HTMLInputElement;
  const place = (): void => setCursorPos(field, caret === 'start' ? 0 : field.value.length);
  if (document.activeElement === field) place();
  else field.addEventListener('focus', place, { once: true });
  (child as Element).focus();
}

export function setFocus(container: Container, previous = 0): boolean {
  const { position } = container;
  const moved = (position ?? 0) - previous;
  const row = container.getElementToFocus();
  const next = row ?? rowAt(container, position); // the row with the focus may have gone meanwhile
  if (row && moved === -1) focusAt(row.getLastFocusableElement(), 'end');
  else if (!row || moved !== 0) focusAt(next?.getFirstFocusableElement(), 'start');
  return Boolean(next);
}

/** The focus may follow the record only from the list itself, or from a row that has just gone. */
export const mayTakeFocus = ({ domObj }: Container): boolean =>
  domObj.contains(document.activeElement) || focusIsLost();

export function moveFocus(container: Container, direction: 'prev' | 'next'): void {
  const row = container.getElementToFocus();
  const from = elementOfNode(document.activeElement);
  if (!row || !from) return;
  const step = (at: Parent): Parent | undefined =>
    direction === 'prev' ? row.getPrevFocusableElement(at) : row.getNextFocusableElement(at);
  let to = step(from);
  while (to && !isInput(to)) to = step(to);
  focusAt(to, direction === 'prev' ? 'end' : 'start');
}

export type Navigation = 'prev' | 'next' | 'up' | 'down' | 'pageup' | 'pagedown' | 'first' | 'last';

const vertical: Record<string, Navigation> = {
  ArrowUp: 'up',
  ArrowDown: 'down',
  PageUp: 'pageup',
  PageDown: 'pagedown',
};

/** Keys that go from field to field, and from one record to the next after the last field. */
const sideways = (event: KeyboardEvent): 'prev' | 'next' | undefined => {
  if (event.key === 'Tab') return event.shiftKey ? 'prev' : 'next';
  return event.key === 'ArrowRight' ? 'next' : event.key === 'ArrowLeft' ? 'prev' : undefined;
};

export function moveListBox(container: Container, event: KeyboardEvent): void {
  const node = event.target as HTMLElement;
  const widget = elementOfNode(node);
  const { metrics } = container.list ?? {};
  if (!widget || !metrics || widget.handleKeyDown(event)) return;
  const side = sideways(event);
  let command: Navigation | undefined;
  if (side) {
    const isEnd = side === 'next' ? isLastFocusableNode(node) : isFirstFocusableNode(node);
    if (event.key === 'Tab') {
      if (node.tagName !== 'INPUT') return; // buttons and links have the page's own order
      if (isEnd && isLastRecord(container, side)) return leaveList(container, side);
    }
    if (!isEnd) {
      event.preventDefault();
      container.moveFocus(side);
      return;
    }
    command = side;
  } else if (event.ctrlKey || event.metaKey) {
    command = event.key === 'Home' ? 'first' : event.key === 'End' ? 'last' : undefined;
  } else if (!node.matches('select, textarea')) command = vertical[event.key];
  const { onnavigate: send } = container.domObj as { onnavigate?: (event: object) => void };
  if (!command || !send) return; // the page scrolls and leaves the list by itself
  event.preventDefault();
  container.handleFocus = true;
  send({ cmd: command, columns: columnsOf(metrics), rows: linesOf(metrics), type: 'navigate' });
}

/**
 * Lets the page's own step begin at the list's edge. Rows are used again for other records, so where they stand in the
 * page says nothing about their order.
 */
function leaveList({ domObj }: Container, side: 'prev' | 'next'): void {
  if (side === 'prev') return domObj.focus({ preventScroll: true });
  const edge = document.createElement('span');
  edge.tabIndex = -1;
  edge.style.position = 'fixed';
  domObj.after(edge);
  edge.focus({ preventScroll: true });
  setTimeout(() => edge.remove());
}

function isLastRecord(container: Container, side: 'prev' | 'next'): boolean {
  const record = container.position ?? rowWithFocus(container)?.rownum ?? 0;
  return side === 'next' ? record >= (container.rowCount ?? 0) - 1 : record <= 0;
}
