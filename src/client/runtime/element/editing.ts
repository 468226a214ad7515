import type { Element, PropertySet } from './element.ts';

/** What the view editor needs of an update; without the editor this never runs. */
export function editorUpdate(_element: Element, _set: PropertySet): { finish(): void } {
  return { finish() {} };
}
