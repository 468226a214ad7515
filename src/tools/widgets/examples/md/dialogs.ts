import type { UiCommand } from '../../../../shared/wire/ui-command.ts';
import type { Example } from '../../example.ts';
import { screenOf, type Part } from '../screen-of.ts';

const button = (id: string, innerText = id): Part => ({ id, c: 'MDButton', innerText, events: ['onClick'] });
const showing = (visible: boolean): UiCommand[] => [{ obj: 'box', id: 'updateElement', cnt: { visible } }];

/** What the buttons of the screen open, by their ids. */
const answers: Record<string, UiCommand[]> = {
  alert: [{ id: 'alert', cnt: 'The ride <b>has moved</b>.' }],
  confirm: [{ id: 'confirm', cnt: { txt: 'Delete the ride?', cbId: 'confirm' } }],
  prompt: [{ id: 'prompt', cnt: { txt: 'Your name', def: 'Anna', cbId: 'prompt' } }],
  dialog: showing(true),
};

const dialog: Part = {
  id: 'box',
  c: 'MDDialog',
  visible: false,
  children: [
    { c: 'MDDialogTitle', innerText: 'Join' },
    {
      c: 'MDDialogContent',
      children: [
        { c: 'MDText', type: 'p', innerText: 'We meet at nine.' },
        { c: 'MDInput', label: 'Your bike', usePopupError: true, errorText: 'Which one?' },
      ],
    },
    { c: 'MDDialogActions', children: [button('join', 'Join'), button('later', 'Later')] },
  ],
};

export const mdDialogs: Example = {
  family: 'md',
  elements: [
    screenOf({ c: 'Container', children: [...Object.keys(answers).map((id) => button(id)), dialog] }),
  ],
  answers: { ...answers, join: showing(false), later: showing(false) },
};
