import type { Parent } from '../runtime/element/element.ts';
import { widgetClass } from '../runtime/namespace.ts';

/** Tells widgets by their class's name, so that a file needs not import what imports it, or may not be loaded. */
export function isWidget(element: Parent | undefined, name: string): boolean {
  const widget = widgetClass(name);
  return widget !== undefined && element instanceof widget;
}
