import { keepInPlace, TouchGuard } from '../runtime/pointer.ts';

/** Lets widgets follow a mouse or a finger with one set of operations. */

/** Looked up when the event comes, so a widget may have some of them only. */
export interface PointerHooks<O = unknown> {
  pointerStart?(event: Event, options: O): void;
  pointerMove?(event: Event, options: O): void;
  pointerEnd?(event: Event, options: O): void;
  pointerOut?(event: Event, options: O): void;
}

/** The operation for each type of event, and its code. */
const routes: Record<string, [hook: keyof PointerHooks, code: string]> = {
  mousedown: ['pointerStart', 'ps'],
  touchstart: ['pointerStart', 'ps'],
  mousemove: ['pointerMove', 'pm'],
  touchmove: ['pointerMove', 'pm'],
  mouseup: ['pointerEnd', 'pe'],
  touchend: ['pointerEnd', 'pe'],
  mouseout: ['pointerOut', 'po'],
  touchcancel: ['pointerOut', 'po'],
};

/**
 * @param capture the widget sees the events before the nodes inside
 * @param active codes of the events whose default the widget may prevent, such as "pm pe" for moves and ends
 */
export function registerPointerEvents<O>(
  node: HTMLElement,
  options: O,
  widget: PointerHooks<O>,
  capture = false,
  active = '',
): void {
  const guard = new TouchGuard();
  const listener = (event: Event): void => {
    if (guard.isOwn(event)) widget[routes[event.type]![0]]?.(event, options);
  };
  for (const [type, [, code]] of Object.entries(routes)) {
    node.addEventListener(type, listener, { capture, passive: !active.includes(code) });
  }
  node.addEventListener('dragstart', keepInPlace);
}
