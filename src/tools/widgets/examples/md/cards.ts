import type { Example } from '../../example.ts';
import { screenOf, type Part } from '../screen-of.ts';

const button = (innerText: string, look: object): Part => ({
  c: 'MDButton',
  innerText,
  ripple: true,
  events: ['onClick'],
  ...look,
});

export const mdCards: Example = {
  family: 'md',
  elements: [
    screenOf({
      c: 'MDCard',
      shadow: 4,
      style: { margin: '24px' },
      children: [
        { c: 'MDCardSection', secType: 'title', innerText: 'Sunday ride', backColor: 'teal' },
        { c: 'MDCardSection', secType: 'supporting-text', innerText: 'We meet at nine.' },
        {
          c: 'MDCardSection',
          secType: 'actions',
          border: true,
          children: [
            button('Join', { btnType: 'raised', color: 'accent' }),
            button('', { btnType: 'mini-fab', color: 'primary', icon: 'add' }),
          ],
        },
      ],
    }),
  ],
};
