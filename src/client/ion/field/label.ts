import type { Element } from '../../runtime/element/element.ts';
import { later } from '../../runtime/element/owned.ts';
import { isWidget } from '../../ui/is-widget.ts';
import { make } from '../../ui/make.ts';
import type { IonItem } from '../list/item.ts';

/** The label of a field: it stands before the field, and the row of the list around both shows how. */

export interface Labelled extends Element {
  labelObj?: HTMLElement;
  labelPosition?: string | undefined;
  color?: string | undefined;
  /** What depends on the field's label, or on that of the row around it. */
  followLabels?: () => void;
}

/** Gives the list's row around a widget, if there is one, a class for as long as the widget wants it. */
export function markRow(widget: Element, name: string, on = true): void {
  if (isWidget(widget.parent, 'IonItem')) (widget.parent as IonItem).mark(widget, name, on);
}

/** Makes the label; a field that has no place yet puts it there later. */
export function addLabel(field: Labelled): HTMLElement {
  const label = (field.labelObj = make('ion-label'));
  label.id = `${field.id}-label`;
  field.getRootObject().before(label);
  setLabelColor(field, field.color);
  if (field.labelPosition) setLabelPosition(field, field.labelPosition);
  return label;
}

export function setLabel(field: Labelled, text: string): void {
  const label = field.labelObj ?? addLabel(field);
  label.textContent = text;
  field.followLabels?.();
  markRow(field, 'item-label-fixed');
}

export function setLabelPosition(field: Labelled, position: string | undefined): void {
  const { labelObj: label, labelPosition: previous } = field;
  markRow(field, 'item-label-fixed', false);
  if (previous) {
    label?.removeAttribute(previous);
    markRow(field, `item-label-${previous}`, false);
  }
  field.labelPosition = position;
  if (!position || !label) return;
  label.setAttribute(position, '');
  markRow(field, `item-label-${position}`);
}

export function setLabelColor(field: Labelled, color: string | undefined): void {
  const { labelObj: label, color: previous } = field;
  if (previous) label?.removeAttribute(previous);
  field.color = color;
  if (color) label?.setAttribute(color, '');
}

/** A label hides and shows together with its field. */
export function followVisibility(field: Labelled): void {
  const { labelObj: label, visible } = field;
  // An animation may still be hiding the field itself.
  if (label) label.style.display = visible === false ? 'none' : field.getRootObject().style.display;
}

/** Runs the code now that the widget has its place, and whenever the widgets in the row around it are others. */
export function onLabels(field: Labelled, code: () => void): void {
  const { followLabels } = field;
  field.followLabels = () => {
    followLabels?.();
    code();
  };
  later(field, 0, code);
}

/** The label of the list's row that holds the widget. */
export const rowLabel = ({ parent }: Element): Element | undefined =>
  isWidget(parent, 'IonItem')
    ? ((parent as Element).elements?.find((child) => isWidget(child, 'IonLabel')) as Element | undefined)
    : undefined;

/**
 * Tells screen readers the name of what takes the focus in a widget: the widget's own label, else that of the list's row.
 * @param others nodes whose texts belong to the name too
 */
export function nameControl(field: Labelled, control: HTMLElement, ...others: HTMLElement[]): void {
  onLabels(field, () => {
    // The row's text may come later. An empty label of its own would hide the placeholder from them.
    const label = field.labelObj?.textContent ? field.labelObj : rowLabel(field)?.domObj;
    const ids = [label, ...others].map((node) => node?.id).filter(Boolean);
    if (ids.length) control.setAttribute('aria-labelledby', ids.join(' '));
    else control.removeAttribute('aria-labelledby');
  });
}
