/** Keeps what begins on a node from the pages around it, which would turn. */
export function keepTouches(node: HTMLElement): void {
  for (const type of ['touchstart', 'pointerdown']) {
    node.addEventListener(type, (event) => event.stopPropagation(), { passive: true });
  }
  node.dataset['swipe'] ??= 'x'; // a mouse sends more than these
}
