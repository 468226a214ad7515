import type { Element } from './element/element.ts';
import { Client } from './namespace.ts';

/** Finds elements by the nodes of the page. */

/** The element whose own node this is. */
export function elementOfNode(node: Node | null): Element | undefined {
  if (!node) return undefined;
  const byId = Client.eleMap[(node as HTMLElement).id];
  if (byId?.['domObj'] === node) return byId as unknown as Element;
  return Object.values(Client.eleMap).find(({ domObj }) => domObj === node) as unknown as Element | undefined;
}
