import type { Example } from '../../example.ts';
import { screenOf, type Part } from '../screen-of.ts';

const bar = (more: object): Part => ({ c: 'MDProgress', style: { marginBottom: '24px' }, ...more });
const spinner = (more: object): Part => ({
  c: 'MDSpinner',
  active: true,
  style: { margin: '24px' },
  ...more,
});

export const mdProgress: Example = {
  family: 'md',
  elements: [
    screenOf({
      c: 'Container',
      style: { padding: '24px' },
      children: [
        bar({ progress: 40 }),
        bar({ progress: 40, buffer: 80 }),
        bar({ indeterminate: true }),
        spinner({}),
        spinner({ singleColor: true }),
        { id: 'send', c: 'MDButton', innerText: 'Send', events: ['onClick'] },
        { id: 'bar', c: 'MDSnackBar', events: ['onClick'] },
      ],
    }),
  ],
  answers: { send: [{ obj: 'bar', id: 'show', cnt: { message: 'Sent', actionText: 'Undo' } }] },
};
