import type { Element, Parent } from '../runtime/element/element.ts';
import { isNew } from '../ui/class-words.ts';
import { above, isWidget } from '../ui/is-widget.ts';

/** What the classes of a widget follow beside its own fields: what it knows of the widgets around it. */
export interface Place {
  /** It is being made: what the user does with it later, such as opening another panel, counts more than its definition. */
  isNew?: boolean;
  /** The kind of the nearest footer above. */
  footer?: string;
  /** It stands directly in a section of that footer. */
  inSection?: boolean;
  /** The bar of tabs in which it stands: that of a layout, or one of its own. */
  bar?: 'layout' | 'tabs' | undefined;
}

const typeOf = (widget: unknown): string | undefined => (widget as { type?: string }).type;

export const placeOf = (widget: Element): Place => ({
  isNew: isNew(widget),
  footer: getFooterType(widget),
  inSection: isWidget(widget.parent, 'MDFooterSection'),
  bar: barOf(widget.parent),
});

/** The kind of bar that a widget is, if it is one. */
export function barOf(widget: Parent): Place['bar'] {
  if ((widget as { tabBar?: boolean }).tabBar) return 'layout';
  return isWidget(widget, 'MDTabBar') ? 'tabs' : undefined;
}

/** The kind of the nearest footer above. */
export const getFooterType = (widget: Element): string => typeOf(above(widget, 'MDFooter') ?? {}) ?? '';
