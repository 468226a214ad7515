import { noteOpening } from '../runtime/frame/touches.ts';
import { getCursorPos, setCursorPos } from '../runtime/keys.ts';
import { appContainer } from '../runtime/namespace.ts';

/** The page's own dialogs. While one is open, nothing outside it can be pressed. */

/** The open ones, the topmost last. */
const open = new Set<HTMLDialogElement>();

/** Where popups can open, the topmost place last. */
export const popupPlaces = (): HTMLElement[] => [appContainer(), ...open];

export function showDialog(dialog: HTMLDialogElement): void {
  if (dialog.open) return;
  dialog.showModal();
  const field = document.activeElement as HTMLInputElement;
  // Safari begins before the text that is already there.
  if (getCursorPos(field) === 0) setCursorPos(field, field.value.length);
  noteOpening(dialog);
  open.add(dialog);
  dialog.addEventListener('close', onClose);
}

export function hideDialog(dialog: HTMLDialogElement): void {
  if (dialog.open) dialog.close();
  forget(dialog);
}

/** It also closes by Escape, and a phone's "back". */
const onClose = ({ currentTarget }: Event): void => forget(currentTarget as HTMLDialogElement);

/** What else has opened in the dialog stays: popups of other families and of screens, which wait for an answer, and messages. */
const guests = ['[aria-modal]', '[class^=dialog-ext]', 'ion-modal', 'ion-popover', '.mdl-snackbar'];

function forget(dialog: HTMLDialogElement): void {
  if (dialog.open || !open.delete(dialog)) return;
  popupPlaces()
    .at(-1)!
    .append(...dialog.querySelectorAll(`:scope > :is(${guests.join()})`));
}
