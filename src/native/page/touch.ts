import { begin, isTap, limits, move, type Tap, type Touches } from './tap.ts';

/**
 * An iPhone's older web view clicks only a while after a tap. This clicks at once, and opens and closes the keyboard as the
 * user expects.
 */

let tap: Tap | undefined;
/** The field whose keyboard the last tap has closed: it does not count as open any more. */
let lastActiveElement: Element | undefined;

/** The map of a hosted app that runs in the launcher's page. Its widgets may want the keyboard to stay. */
type AppElements = Record<string, { wantInput?(): unknown } | undefined>;
const appElements = (): AppElements | undefined =>
  (globalThis as { Client?: { eleMap?: AppElements } }).Client?.eleMap;

const touchesOf = (event: TouchEvent): Touches => ({
  all: [...event.touches],
  own: [...event.targetTouches],
  changed: [...event.changedTouches],
  time: Date.now(),
});

function init(element: HTMLElement): void {
  element.addEventListener('touchstart', TH.handleTouchStart, { passive: true });
  element.addEventListener('touchmove', TH.handleTouchMove, { passive: true });
  element.addEventListener('touchend', TH.handleTouchEnd, { passive: false });
  element.addEventListener('touchcancel', TH.handleTouchCancel, { passive: true });
}

function handleTouchEnd(event: TouchEvent): void {
  const isTapped = isTap(tap, touchesOf(event));
  tap = undefined;
  // A second tap on a field moves the cursor, which the web view does best.
  if (isTapped && event.target !== document.activeElement) triggerClick(event.target as Element, event);
}

/** Whether an element takes what is typed. */
function objWantInput(element?: Element | null): boolean {
  if (element instanceof HTMLInputElement) return element.type !== 'button' && element.type !== 'checkbox';
  return element instanceof HTMLTextAreaElement || element instanceof HTMLSelectElement;
}

/** The field of the nearest label above, if that takes what is typed. */
function labelledField(element: Element): HTMLElement | undefined {
  const label = element.closest<HTMLLabelElement>('label:not(.want-click)');
  return label && objWantInput(label.control) ? label.control! : undefined;
}

function clickable(element: Element): HTMLElement | SVGElement | undefined {
  if (element.localName === 'use') return element as SVGElement;
  let found: Element | null = element;
  while (found && !('click' in found)) found = found.parentElement;
  return (found as HTMLElement | null) ?? undefined;
}

function triggerClick(tapped: Element, event: TouchEvent): void {
  const target = clickable(tapped);
  if (!target || target.classList.contains('want-click')) return;
  const keepsKeyboard = appElements()?.[target.id]?.wantInput?.();
  const field = labelledField(target) ?? (objWantInput(target) ? (target as HTMLElement) : undefined);
  const active = document.activeElement as HTMLElement | null;
  const isOpen = objWantInput(active) && active !== lastActiveElement;
  lastActiveElement = undefined;
  if (field) field.focus();
  else {
    if (isOpen && !keepsKeyboard) {
      active!.onchange?.(new Event('change'));
      active!.blur();
      document.body.focus();
      lastActiveElement = active!;
    }
    sendClick(target, event);
  }
  event.preventDefault();
  event.stopPropagation();
}

/** How far above a tapped element something may ask for a later click, until a scroll has come to rest. */
const reach = 3;

function sendClick(target: Element, event: TouchEvent): void {
  const { screenX, screenY, clientX, clientY } = event.changedTouches[0]!;
  const place = { screenX, screenY, clientX, clientY };
  const click = new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1, ...place });
  let delay = 0;
  for (let at: Element | null = target, step = 0; at && step <= reach; at = at.parentElement, step++) {
    if (!at.hasAttribute('click-delay')) continue;
    delay = parseInt(at.getAttribute('click-delay')!, 10) || 0;
    break;
  }
  if (delay > 0) setTimeout(() => target.dispatchEvent(click), delay);
  else target.dispatchEvent(click);
}

function clearTouchData(): void {
  tap = undefined;
}

export const TH = {
  props: limits,
  init,
  handleTouchStart: (event: TouchEvent): void => void (tap = begin(touchesOf(event))),
  handleTouchMove: (event: TouchEvent): void => void (tap = move(tap, touchesOf(event))),
  handleTouchEnd,
  handleTouchCancel: clearTouchData,
  triggerClick,
  objWantInput,
  sendClick,
  clearTouchData,
};
