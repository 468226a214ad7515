import type { Element, Parent } from '../runtime/element/element.ts';
import { widgetClass } from '../runtime/namespace.ts';

/** Tells widgets by their class's name, so that a file needs not import what imports it, or may not be loaded. */
export function isWidget(element: Parent | undefined, name: string): boolean {
  const widget = widgetClass(name);
  return widget !== undefined && element instanceof widget;
}

/** The nearest widget of a class around another one. */
export function above({ parent }: Element, name: string): Element | undefined {
  for (let at: Parent | undefined = parent; at; at = at.parent) if (isWidget(at, name)) return at as Element;
  return undefined;
}
