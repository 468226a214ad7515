import { Client } from '../runtime/namespace.ts';

/** px that a mouse may move during a click. */
const tolerance = 4;

/** Keeps what begins on a node from the pages around it, which would turn. */
export function keepTouches(node: HTMLElement): void {
  for (const type of ['touchstart', 'pointerdown']) {
    node.addEventListener(type, (event) => event.stopPropagation(), { passive: true });
  }
  // Others have to hear of a mouse, so the pages are told in their own ways.
  node.dataset['swipe'] ??= 'x';
  let from = { clientX: 0, clientY: 0 };
  node.addEventListener('mousedown', (event) => (from = event));
  node.addEventListener('mousemove', ({ buttons, clientX, clientY }) => {
    const distance = Math.hypot(clientX - from.clientX, clientY - from.clientY);
    if (buttons && distance > tolerance) Client.mainFrame.preventClick();
  });
}
