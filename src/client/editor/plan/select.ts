import { appContainer } from '../../runtime/namespace.ts';
import { modifiersOf } from '../messages.ts';
import { clearClasses } from '../nodes.ts';
import type { ViewEdit } from '../view-edit.ts';
import { zoneOf } from './targets.ts';

/** A click on a planned screen selects a widget, a part of one, or the screen. */

const widgets = '[data-widget="1"], [data-subwidget]';
const selected = 'widget-selected';
const holder = 'subwidget-selected';
const placed = 'widget-selected-relative';

/** The nearest widget or part from a node on; nothing outside the app. */
const widgetAt = (node: globalThis.Element | null): HTMLElement | undefined => {
  const found = node?.closest<HTMLElement>(widgets);
  return found && appContainer().contains(found) && found !== appContainer() ? found : undefined;
};

export function onPlanClick(editor: ViewEdit, event: MouseEvent): void {
  let clicked = event.target as globalThis.Element;
  if (zoneOf(clicked.id)) clicked = clicked.parentElement!;
  if (!appContainer().contains(clicked)) return;
  const widget = widgetAt(clicked);
  if (!widget) {
    editor.send({ c: 'selectScreen', ...modifiersOf(event) });
    clearClasses(selected, holder);
  } else if (widget.id) select(editor, widget, event);
}

function select(editor: ViewEdit, clicked: HTMLElement, event: MouseEvent): void {
  const isAgain = clicked.hasAttribute('data-subwidget') && clicked.classList.contains(selected);
  const widget = (isAgain && widgetAt(clicked.parentElement)) || clicked;
  clearClasses(selected, holder, placed);
  widget.classList.add(selected);
  const position = getComputedStyle(widget).position || 'static';
  if (widget.hasAttribute('data-widget-action') && position === 'static') widget.classList.add(placed);
  if (widget.dataset['subwidget'])
    widget.parentElement?.closest('#app-ui [data-widget="1"]')?.classList.add(holder);
  editor.send({ c: 'selectWidget', id: widget.id, ...modifiersOf(event) });
}
