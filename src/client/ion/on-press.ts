import { TouchGuard } from '../runtime/pointer.ts';

/**
 * Runs the code as soon as a node is pressed, once for each press: small buttons in fields act before the field loses the
 * focus. Keys press them too.
 */
export function onPress(node: HTMLElement, code: (event: Event) => void): void {
  const guard = new TouchGuard();
  for (const type of ['mousedown', 'touchstart']) {
    node.addEventListener(
      type,
      (event) => {
        if (guard.isOwn(event)) code(event);
      },
      { passive: false },
    );
  }
  node.addEventListener('touchend', (event) => void guard.isOwn(event), { passive: true }); // after a long touch
  node.addEventListener('click', (event) => {
    if (event.detail === 0) code(event);
  });
}
