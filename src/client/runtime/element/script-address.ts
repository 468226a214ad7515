import type { Element } from './element.ts';
import { reportFault } from './report-fault.ts';

/**
 * Whether the page would run an address of a widget as a script when it opens it; that is reported. Addresses may come from
 * what members have written.
 */
export function isScript(widget: Element, address: string): boolean {
  const link = document.createElement('a');
  link.href = address;
  if (link.protocol !== 'javascript:') return false;
  reportFault(widget, `Expected an address to open, got a script: ${address}`);
  return true;
}
