import type { Example } from '../../example.ts';
import { screenOf, type Part } from '../screen-of.ts';

const row = (...texts: string[]): Part => ({
  c: 'MDTableRow',
  children: texts.map((innerText, place) => ({ c: 'MDTableCell', innerText, nonNumeric: place === 0 })),
});

export const mdTabs: Example = {
  family: 'md',
  elements: [
    screenOf({
      c: 'MDTab',
      ripple: true,
      children: [
        {
          c: 'MDTabBar',
          children: [
            { c: 'MDLink', innerText: 'Distances' },
            { c: 'MDLink', innerText: 'About' },
          ],
        },
        {
          c: 'MDTabPanel',
          default: true,
          children: [
            {
              c: 'MDDataTable',
              selectable: true,
              shadow: 2,
              style: { margin: '16px' },
              children: [
                { c: 'MDTableSection', type: 'head', children: [row('Ride', 'km', 'Riders')] },
                {
                  c: 'MDTableSection',
                  type: 'body',
                  children: [row('Lake', '32', '12'), row('Two valleys', '58', '7')],
                },
              ],
            },
          ],
        },
        {
          c: 'MDTabPanel',
          children: [
            { c: 'MDText', type: 'h4', innerText: 'Who measures?' },
            { c: 'MDText', type: 'p', innerText: 'Whoever leads the ride.' },
          ],
        },
      ],
    }),
  ],
};
