import { appContainer } from '../namespace.ts';
import { getCursorPos, getKey } from '../keys.ts';
import type { Element, Parent } from './element.ts';

/** Focus on the server's word, and the keys that elements keep or answer to. */

const maxTries = 15;
const retryAfter = 100;

export const isInput = (child: Parent): boolean => child.domObj?.tagName === 'INPUT';

const isTextField = (node: globalThis.Element): node is HTMLInputElement =>
  node.tagName === 'INPUT' || node.tagName === 'TEXTAREA';

/** Focuses the element, or waits for it when it is hidden or still moving. */
export function focus(element: Element): void {
  const { domObj } = element;
  if (domObj && !isBlocked(element)) {
    element.focusBlockedTransform = element.nFocusTry = undefined;
    const active = document.activeElement as HTMLElement | null;
    if (active && active !== domObj) active.blur(); // closes a phone's keyboard even when the element takes no focus
    const node = isTextField(domObj)
      ? domObj
      : (domObj.querySelector('input') ?? domObj.querySelector('textarea') ?? domObj);
    setTimeout(() => {
      node.focus();
      node.focus();
    });
    clearTimeout(element.focusTimeout);
    element.focusTimeout = undefined;
    return;
  }
  if (element.focusTimeout !== undefined) return;
  element.nFocusTry = element.nFocusTry === undefined ? 0 : element.nFocusTry + 1;
  if (element.nFocusTry > maxTries) {
    element.nFocusTry = undefined;
    return;
  }
  element.focusTimeout = window.setTimeout(() => {
    element.focusTimeout = undefined;
    element.focus();
  }, retryAfter);
}

/** Nothing above the element may be detached, hidden or moving: that is, transformed otherwise than at the last try. */
function isBlocked(element: Element): boolean {
  const container = appContainer();
  const transforms: string[] = [];
  for (let node: HTMLElement | null = element.domObj; node && node !== container; node = node.parentElement) {
    if (!node.parentNode || node.style.display === 'none') return true;
    if (node.style.transform) transforms.push(getComputedStyle(node).transform);
  }
  const seen = transforms.join();
  if (!seen || seen === element.focusBlockedTransform) return false;
  element.focusBlockedTransform = seen;
  return true;
}

export function blur(element: Element): void {
  element.domObj?.blur();
  if (element.focusTimeout === undefined) return;
  clearTimeout(element.focusTimeout);
  element.focusTimeout = element.nFocusTry = element.focusBlockedTransform = undefined;
}

export function activate({ domObj }: Element): void {
  domObj.focus();
  const { type } = domObj as HTMLButtonElement;
  if (type === 'button' || domObj.tagName.includes('BUTTON')) domObj.click();
}

export function findElementToActivate(
  element: Element,
  key: string,
  visited: Set<string>,
): Element | undefined {
  if (visited.has(element.id)) return undefined;
  visited.add(element.id);
  if (element.visible === false || element.enabled === false) return undefined;
  if (element.cmdKey === key) return element;
  for (const child of element.elements ?? []) {
    const found = child.findElementToActivate(key, visited);
    if (found) return found;
  }
  return undefined;
}

const editingKeys = new Set(['A', 'Y', 'Z', 'X', 'C', 'V']);
const left = 37;
const right = 39;

/** What Enter presses by itself, or where it begins a new line. */
const takesEnter = 'button, a[href], [role="button"], textarea';

/** Text fields also keep the editing shortcuts, and the arrows while the caret can still move. */
export function keepsKey(node: HTMLElement, event: KeyboardEvent): boolean {
  if (getKey(event) === 'ENTER' && node?.matches(takesEnter)) return true;
  const { keyCode, ctrlKey, metaKey } = event;
  if (!node || !isTextField(node)) return false;
  if (ctrlKey || metaKey) return editingKeys.has(String.fromCharCode(keyCode));
  if (keyCode !== left && keyCode !== right) return false;
  const place = getCursorPos(node);
  const end = node.value.length;
  if (place < 0) return false;
  return (
    (place > 0 && place < end) || (place === 0 && keyCode !== left) || (place === end && keyCode !== right)
  );
}
