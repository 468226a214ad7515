import type { Element } from '../runtime/element/element.ts';
import { later } from '../runtime/element/owned.ts';

/**
 * Makes a function that runs the code on the next turn, once however often it is called before that, and not at all when the
 * widget has closed by then.
 */
export function soon(widget: Element, code: () => void): () => void {
  let isAsked = false;
  return () => {
    if (isAsked) return;
    isAsked = true;
    later(widget, 0, () => {
      isAsked = false;
      code();
    });
  };
}
