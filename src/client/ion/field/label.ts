import type { Element } from '../../runtime/element/element.ts';
import { later } from '../../runtime/element/owned.ts';
import { isWidget } from '../../ui/is-widget.ts';
import { make } from '../../ui/make.ts';

/** The label of a field: it stands before the field, and the row of the list around both shows how. */

export interface Labelled extends Element {
  labelObj?: HTMLElement;
  labelPosition?: string | undefined;
  color?: string | undefined;
}

/** The classes of the list's row that holds the widget, if one does. */
export const rowClasses = ({ parent }: Element): DOMTokenList | undefined =>
  isWidget(parent, 'IonItem') ? parent.domObj.classList : undefined;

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
  rowClasses(field)?.add('item-label-fixed');
}

export function setLabelPosition(field: Labelled, position: string | undefined): void {
  const { labelObj: label, labelPosition: previous } = field;
  const row = rowClasses(field);
  row?.remove('item-label-fixed');
  if (previous) {
    label?.removeAttribute(previous);
    row?.remove(`item-label-${previous}`);
  }
  field.labelPosition = position;
  if (!position || !label) return;
  label.setAttribute(position, '');
  row?.add(`item-label-${position}`);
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

/**
 * Tells screen readers the name of what takes the focus in a widget: the widget's own label, else that of the list's row.
 * @param others nodes whose texts belong to the name too
 */
export function nameControl(field: Labelled, control: HTMLElement, ...others: HTMLElement[]): void {
  later(field, 0, () => {
    const { labelObj, parent } = field;
    const labels = isWidget(parent, 'IonItem') ? (parent as Element).elements : [];
    const ofRow = labels?.find((child) => isWidget(child, 'IonLabel')) as Element | undefined;
    const label = [labelObj, ofRow?.domObj].find((node) => node?.textContent);
    const ids = [label, ...others].map((node) => node?.id).filter(Boolean);
    if (ids.length && !control.hasAttribute('aria-label')) {
      control.setAttribute('aria-labelledby', ids.join(' '));
    }
  });
}
