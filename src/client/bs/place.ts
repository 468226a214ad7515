import type { Element } from '../runtime/element/element.ts';
import { isWidget } from '../ui/is-widget.ts';

/** What the classes of a widget follow beside its own fields: what it knows of the widgets around it. */
export interface Place {
  /** The kind of group that it stands in. */
  group?: string | undefined;
}

export const placeOf = ({ parent }: Element): Place =>
  isWidget(parent, 'BSGroup') ? { group: (parent as { type?: string }).type } : {};
