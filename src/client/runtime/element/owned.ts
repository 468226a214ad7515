import type { Element } from './element.ts';

/** Things that a widget has opened and that must not outlive it. */

/** Runs the release when the widget closes. Gives back a function that runs it now, once. */
export function owned(widget: Element, release: () => void): () => void {
  const releases = (widget.releases ??= new Set());
  const end = (): void => {
    if (releases.delete(end)) release();
  };
  releases.add(end);
  return end;
}

/** Runs the code later, unless the widget has closed by then; the result stops the timer. */
export function later(widget: Element, ms: number, code: () => void): () => void {
  const timer = setTimeout(() => {
    widget.releases?.delete(end);
    code();
  }, ms);
  const end = owned(widget, () => clearTimeout(timer));
  return end;
}

/** Listens to a node that is not the widget's own, such as the window, for as long as the widget lives. */
export function listen<K extends keyof WindowEventMap>(
  widget: Element,
  target: EventTarget,
  type: K,
  listener: (event: WindowEventMap[K]) => void,
  options?: AddEventListenerOptions,
): () => void {
  target.addEventListener(type, listener as EventListener, options);
  return owned(widget, () => target.removeEventListener(type, listener as EventListener, options));
}
