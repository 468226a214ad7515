/** A mouse or a finger, wherever it is. */
export interface Point {
  x: number;
  y: number;
}

/** The place of a mouse event, or of the first finger of a touch. */
export function pointOf(event: Event): Point {
  const { touches, changedTouches } = event as TouchEvent;
  const { clientX: x, clientY: y } = touches?.[0] ?? changedTouches?.[0] ?? (event as MouseEvent);
  return { x, y };
}

/** Whether the pointer is over a node now, also when a finger has left the node it began on. */
export function isOver(node: HTMLElement, event: Event): boolean {
  const { x, y } = pointOf(event);
  return node.contains(document.elementFromPoint(x, y));
}

/**
 * For `dragstart` where a widget follows the mouse: one that begins on a picture, a link or a selected text would drag that
 * away, and the widget would follow no more.
 */
export function keepInPlace(event: Event): void {
  const { target } = event;
  if (!(target instanceof Element && target.closest('[draggable=true]'))) event.preventDefault();
}

/** Browsers send a mouse press after a touch: this tells it from a press of its own. */
export class TouchGuard {
  private touchedAt = -Infinity;

  /** False for the mouse events that follow a touch within half a second. */
  isOwn(event: Event): boolean {
    if (event.type.startsWith('touch')) {
      this.touchedAt = event.timeStamp;
      return true;
    }
    return event.timeStamp - this.touchedAt > 500;
  }
}
