import type { Example } from '../../example.ts';
import { screenOf, type Part } from '../screen-of.ts';

const links = (...texts: string[]): Part => ({
  c: 'MDFooterLinkList',
  children: texts.map((innerText) => ({ c: 'MDFooterLink', innerText, href: '#' })),
});
const section = (type: string, ...children: Part[]): Part => ({ c: 'MDFooterSection', type, children });
const share: Part = { c: 'MDFooterButton', icon: 'share', events: ['onClick'] };

export const mdFooter: Example = {
  family: 'md',
  elements: [
    screenOf({
      c: 'Container',
      children: [
        {
          c: 'MDFooter',
          type: 'mega',
          children: [
            section('top', section('left', share), section('right', links('Contact', 'Places'))),
            section('middle', links('Rides', 'Events', 'Trails')),
            section(
              'bottom',
              { c: 'MDText', type: 'logo', innerText: 'The club' },
              links('Privacy', 'Terms'),
            ),
          ],
        },
        {
          c: 'MDFooter',
          type: 'mini',
          style: { marginTop: '24px' },
          children: [
            section('left', { c: 'MDText', type: 'logo', innerText: 'The club' }, links('Privacy', 'Terms')),
            section('right', share, {
              c: 'MDButton',
              btnType: 'icon',
              textColor: 'black',
              icon: 'mail',
              events: ['onClick'],
            }),
          ],
        },
      ],
    }),
  ],
};
