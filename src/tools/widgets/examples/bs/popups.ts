/*
 * Declares a screen of buttons that open message boxes. The `answers` table drives everything: its
 * keys become the buttons, and the same table is handed over as their replies, so a new entry
 * needs no further change.
 */
import type { BoxOptions } from '../../../../shared/wire/popup-options.ts';
import type { UiCommand } from '../../../../shared/wire/ui-command.ts';
import type { Example } from '../../example.ts';
import { screenOf } from '../screen-of.ts';

/**
 * Wraps the box options in a popup command; the callback id travels beside the options, not inside
 * them.
 */
const box = (cbId: string, options: BoxOptions): UiCommand => ({ id: 'popup', cnt: { options, cbId } });

/** What the buttons of the screen open, by their ids. */
const answers: Record<string, UiCommand[]> = {
  alert: [{ id: 'alert', cnt: 'Note|small|The ride <b>has moved</b>.' }],
  confirm: [{ id: 'confirm', cnt: { txt: 'Delete the ride?', cbId: 'confirm' } }],
  prompt: [{ id: 'prompt', cnt: { txt: 'Your name', def: 'Anna', cbId: 'prompt' } }],
  dialog: [
    box('dialog', {
      type: 'dialog',
      title: 'Sunday ride',
      message: 'Do you <b>come</b>?',
      onEscape: true,
      buttons: {
        yes: { label: 'Yes', className: 'btn-success' },
        maybe: { label: 'Perhaps' },
        no: { label: 'No' },
      },
    }),
  ],
};

/**
 * Each key serves as both id and label, so the buttons read alert, confirm, prompt and dialog, in
 * the order of the table.
 */
export const bsPopups: Example = {
  family: 'bs',
  elements: [
    screenOf({
      c: 'BSContainer',
      children: Object.keys(answers).map((id) => ({
        id,
        c: 'BSButton',
        innerText: id,
        events: ['onClick'],
        style: { margin: '6px' },
      })),
    }),
  ],
  answers,
};
