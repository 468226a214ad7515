import type { TouchScroller } from './touch-scroller.ts';

/** What a page does by itself with a node that scrolls: it follows the keyboard and the focus. */

/** px that an arrow key moves. */
const line = 40;

/** Lets the scroller do it for its frame. */
export function standInForPage(frame: HTMLElement, scroll: TouchScroller): void {
  if (!frame.hasAttribute('tabindex')) frame.tabIndex = 0;
  frame.addEventListener('scroll', () => takeOver(frame, scroll));
  frame.addEventListener('focusin', ({ target }) => showFocused(frame, scroll, target as HTMLElement));
  frame.addEventListener('keydown', (event) => onKeyDown(frame, scroll, event));
  frame.addEventListener('dragstart', (event) => event.preventDefault()); // a mouse that drags a picture scrolls
}

const moveBy = (scroll: TouchScroller, x: number, y: number): void =>
  scroll.moveTo(scroll.x + x, scroll.y + y);

/** The page has scrolled the frame itself, to what it looks for. */
function takeOver(frame: HTMLElement, scroll: TouchScroller): void {
  const { scrollTop, scrollLeft } = frame;
  if (!scrollTop && !scrollLeft) return;
  frame.scrollTop = frame.scrollLeft = 0;
  moveBy(scroll, -scrollLeft, -scrollTop);
}

/** It can't do so for what lies above the frame or to its left. */
function showFocused(frame: HTMLElement, scroll: TouchScroller, node: HTMLElement): void {
  if (!scroll.scroller.contains(node)) return;
  const { left, top } = frame.getBoundingClientRect();
  const box = node.getBoundingClientRect();
  const [x, y] = [Math.max(left - box.left, 0), Math.max(top - box.top, 0)];
  if (x || y) moveBy(scroll, x, y);
}

function onKeyDown(frame: HTMLElement, scroll: TouchScroller, event: KeyboardEvent): void {
  const page = frame.clientHeight - line;
  const steps: Record<string, [x: number, y: number]> = {
    ArrowUp: [0, line],
    ArrowDown: [0, -line],
    ArrowLeft: [line, 0],
    ArrowRight: [-line, 0],
    PageUp: [0, page],
    PageDown: [0, -page],
    Home: [0, Infinity],
    End: [0, -Infinity],
  };
  const step = Object.hasOwn(steps, event.key) && steps[event.key];
  if (!step || event.target !== frame || event.defaultPrevented) return;
  event.preventDefault();
  moveBy(scroll, ...step);
}
