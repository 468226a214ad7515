import { Element, type Parent } from '../runtime/element/element.ts';
import { Client } from '../runtime/namespace.ts';
import { elementIds } from '../runtime/page-ids.ts';

/** The way from nodes of the page to elements. */

/** The node itself or the nearest one around it that has an id, which need not be an element's. */
export const getElementObj = (node: EventTarget | null): HTMLElement | null =>
  node instanceof globalThis.Element ? node.closest<HTMLElement>('[id]:not([id=""])') : null;

export function elementOf(node: globalThis.Element | null): Element | undefined {
  if (!node?.id) return undefined;
  const known = elementIds(node.id).find((id) => Client.eleMap[id]);
  const element: unknown = known && Client.eleMap[known];
  return element instanceof Element ? element : undefined;
}

/** An element with all that are around it. */
export function* upwards(element: Element): Generator<Element> {
  for (let at: Parent | undefined = element; at; at = at.parent) if (at instanceof Element) yield at;
}

/** The environment enlarges or shrinks the page by its zoom, in whole percents. */
export const zoomOf = (): number => (Number.parseInt(document.body.style.zoom, 10) || 100) / 100;
