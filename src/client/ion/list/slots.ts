import type { Element, Parent } from '../../runtime/element/element.ts';
import { markRow } from '../field/label.ts';
import { isInput } from '../is-input.ts';
import { isWidget } from '../../ui/is-widget.ts';

/** Where the widgets in a list's row go. */

export interface Slots {
  /** Holds the next one. */
  outer: HTMLElement;
  /** Holds the last one. */
  inner: HTMLElement;
  /** For the label and the fields. */
  wrapper: HTMLElement;
}

const fields = ['IonInput', 'IonAutoComplete', 'IonDateTime', 'IonSelect', 'IonRange'];

/** @param before the widgets that the row has already */
export function place(slots: Slots, child: Parent, node: HTMLElement, before: Parent[]): void {
  const { inner, wrapper } = slots;
  if (isInput(child)) markRow(child as Element, 'item-multiple-inputs', before.some(isInput));
  if (fields.some((name) => isWidget(child, name))) {
    wrapper.append(node);
    return;
  }
  const { itemSide = '' } = child as Element & { itemSide?: string };
  const named = (['right', 'left'] as const).find((side) => itemSide?.includes(side));
  const side = named ?? (before.some((one) => isWidget(one, 'IonLabel')) ? 'right' : 'left');
  if (named || !isWidget(child, 'SwipeMenu')) {
    node.setAttribute(`item-${side}`, '');
    node.removeAttribute(side === 'left' ? 'item-right' : 'item-left');
  }
  const part = (['outer', 'inner', 'wrapper'] as const).find((name) => itemSide?.includes(name));
  if (part && side === 'left') slots[part].prepend(node);
  else if (part) slots[part].append(node);
  else if (isWidget(child, 'IonLabel')) wrapper.append(node);
  else if (side === 'left') inner.before(node);
  else inner.append(node);
}
