/*
 * Shows the commands of a row's swipe groups as buttons of an action sheet and passes the chosen
 * one back to its group. One flat array of pairs links both ends: its order numbers the buttons,
 * and the callback finds the pair again by that number.
 */
import { encodeMarkup } from '../../../shared/markup.ts';
import type { Element } from '../../runtime/element/element.ts';
import { hapticFeedback } from '../haptics.ts';
import { isWidget } from '../../ui/is-widget.ts';
import { createActionSheet } from '../popups/action-sheet.ts';
import { isDeclaration } from './commands.ts';
import type { IonSwipe } from './swipe.ts';

interface ListSorter extends Element {
  cancel(): void;
}

/** Offers the commands of a row in an action sheet that bears the row's label. */
export function offerCommands(row: Element, groups: IonSwipe[]): void {
  const children = row.elements ?? [];
  for (const child of children) if (isWidget(child, 'ListSorter')) (child as ListSorter).cancel();
  const label = children.find((child) => isWidget(child, 'IonLabel'))?.domObj.innerText ?? '';
  const offered = groups.flatMap((group) => group.options.map((command) => ({ group, command })));
  const buttons = offered.map(({ command: { icon, text, style } }, place) => {
    const destructive = typeof style === 'string' && style.includes('danger');
    const cssClass = isDeclaration(style) ? '' : (style as string);
    return { id: place + 1, text, destructive, cssClass, ...(icon && { icon }) };
  });
  hapticFeedback({ type: '>m' });
  createActionSheet({ title: encodeMarkup(label), buttons }, (button) => {
    // Ids count from 1. With groups of two and one commands, button 3 is `offered[2]`, the second
    // group's command. No button gives -1, so nothing is told.
    const chosen = offered[(button ?? 0) - 1];
    chosen?.group.tell(chosen.command.code);
  });
}
