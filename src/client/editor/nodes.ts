import { Element, type Parent } from '../runtime/element/element.ts';
import { appContainer, Client } from '../runtime/namespace.ts';
import { elementIds } from '../runtime/page-ids.ts';

/** The way from nodes of the page to elements. */

const withId = '[id]:not([id=""])';

/**
 * The node itself or the nearest one around it that is an element's or the whole app's. Libraries give ids to nodes inside
 * their widgets: those count outside the elements only.
 */
export function getElementObj(node: EventTarget | null): HTMLElement | null {
  if (!(node instanceof globalThis.Element)) return null;
  const nearest = node.closest<HTMLElement>(withId);
  for (let at = nearest; at; at = at.parentElement?.closest<HTMLElement>(withId) ?? null)
    if (at === appContainer() || elementOf(at)) return at;
  return nearest;
}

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

/** Takes classes away wherever they stand in the page. */
export function clearClasses(...names: string[]): void {
  for (const name of names)
    for (const node of document.querySelectorAll(`.${name}`)) node.classList.remove(name);
}

/** The environment enlarges or shrinks the page by its zoom, in whole percents. */
export const zoomOf = (): number => (Number.parseInt(document.body.style.zoom, 10) || 100) / 100;
