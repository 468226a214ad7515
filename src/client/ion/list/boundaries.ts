import type { Element, Parent } from '../../runtime/element/element.ts';
import { isWidget } from '../../ui/is-widget.ts';

/** Marks the rows that end a group: the style sheet draws no line between them and the header or divider that follows. */

export interface Row extends Element {
  type?: string;
  isDivider(): boolean;
}

export const marks = ['last-before-header', 'last-before-divider'];

const isRow = (child: Parent | undefined): child is Row => isWidget(child, 'IonItem');

/** Gives a row the mark that fits what follows it now. */
export function markBefore(row: Parent | undefined, next: Parent | undefined): void {
  if (!isRow(row)) return;
  const endsGroup = !row.isDivider() && isRow(next) && next.isDivider();
  const mark = endsGroup && `last-before-${next.type}`;
  for (const one of marks) row.getRootObject().toggleAttribute(one, one === mark);
}
