import type { Element, Parent } from '../../runtime/element/element.ts';
import { hide } from '../../runtime/element/visibility.ts';
import { Client } from '../../runtime/namespace.ts';
import { widgetsOf } from '../container/layout.ts';

/** Showing and hiding pages. A page is a widget, or a subview that stands for its widgets. */

/** Widgets of subviews that are hidden only because another page shows. */
const waiting = new WeakSet<Parent>();

/** On a new page that nobody has seen yet. */
const laidOut = 'laid-out-ahead';

/** The only widget of a page; only such pages can move. */
export function singleWidget(page: Parent | undefined): Element | undefined {
  const widgets = page ? widgetsOf(page) : [];
  return widgets.length === 1 ? widgets[0] : undefined;
}

export function showWidget(widget: Element): void {
  if (Client.eleMap[widget.id] !== (widget as unknown)) return; // it has closed while it came
  waiting.delete(widget);
  widget.getRootObject().classList.remove(laidOut);
  widget.updateElement({ visible: true });
}

/** @param atOnce without the widget's own exit animation */
export function hideWidget(widget: Element, atOnce?: boolean): void {
  waiting.add(widget);
  if (atOnce) hide(widget);
  widget.updateElement({ visible: false });
}

/** Widgets of a subview that the screen has hidden stay hidden. */
export function showPage(page: Parent): void {
  for (const widget of widgetsOf(page)) if (widget === page || waiting.has(widget)) showWidget(widget);
}

export function hidePage(page: Parent, atOnce?: boolean): void {
  for (const widget of widgetsOf(page)) {
    if (widget === page || widget.visible !== false) hideWidget(widget, atOnce);
  }
}

/**
 * Hides a page that has just come. Where a family keeps the layout of hidden pages, its style sheet lets the class lay
 * this one out unseen: doing it when somebody goes there would hold up the change.
 */
export function hideNewPage(page: Parent): void {
  hidePage(page, true);
  const widget = singleWidget(page);
  requestAnimationFrame(() => {
    if (!widget || !waiting.has(widget)) return; // somebody has gone there
    const { classList } = widget.getRootObject();
    classList.add(laidOut);
    requestAnimationFrame(() => setTimeout(() => classList.remove(laidOut)));
  });
}
