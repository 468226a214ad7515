import type { Element } from '../runtime/element/element.ts';
import { isWidget } from '../ui/is-widget.ts';

/** What the classes of a widget follow beside its own fields: what it knows of the widgets around it. */
export interface Place {
  /** The kind of footer in whose section it stands. */
  footer?: string | undefined;
}

const typeOf = (widget: unknown): string | undefined => (widget as { type?: string }).type;

export const placeOf = ({ parent }: Element): Place =>
  isWidget(parent, 'MDFooterSection') ? { footer: typeOf((parent as Element).parent) } : {};

/** The kind of the nearest footer above. */
export function getFooterType({ parent }: Element): string {
  for (let at = parent as Element | undefined; at; at = at.parent as Element | undefined) {
    if (isWidget(at, 'MDFooter')) return typeOf(at) ?? '';
  }
  return '';
}
