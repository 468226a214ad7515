/** Keeps the touches that begin on a node from the pages around it, which would turn. */
export function keepTouches(node: HTMLElement): void {
  for (const type of ['touchstart', 'pointerdown']) {
    node.addEventListener(type, (event) => event.stopPropagation(), { passive: true });
  }
}
