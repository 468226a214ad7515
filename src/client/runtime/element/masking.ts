import { Client } from '../namespace.ts';
import type { Element, PropertySet } from './element.ts';

/** What guests of a shared session see of an element whose data are not for them. */

export const maskedProperties = new Set(['value', 'innerHTML', 'innerText', 'src']);

export const isMasked = ({ ds }: Element, name: string): boolean =>
  Boolean(ds && Client.clientRole) && maskedProperties.has(name);

export function handleDS({ domObj }: Element, name?: string, set?: PropertySet): void {
  if (!name || !set) return;
  if (name === 'src') domObj.style.filter = 'blur(5px)';
  else set[name] = name === 'innerHTML' ? '********' : maskString(set[name]);
}

const shown = 50;

export function maskString(text: unknown): string {
  if (typeof text !== 'string' || !text) return '';
  return text.slice(0, shown).replace(/[^ \r]/g, '*') + (text.length > shown ? '...' : '');
}
