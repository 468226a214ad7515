import type { Example } from '../../example.ts';
import { screenOf, type Part } from '../screen-of.ts';

const link = (innerText: string): Part => ({ c: 'MDLink', innerText });
const cell = (innerText: string, cols: object): Part => ({
  c: 'MDCell',
  backColor: 'grey-300',
  innerText,
  ...cols,
});

export const mdLayout: Example = {
  family: 'md',
  elements: [
    screenOf({
      c: 'MDLayout',
      fixedHeader: true,
      fixedDrawer: true,
      children: [
        {
          c: 'MDHeader',
          children: [
            {
              c: 'MDHeaderRow',
              children: [
                { c: 'MDText', type: 'title', innerText: 'Rides' },
                { c: 'MDText', type: 'spacer' },
                { c: 'MDText', type: 'icon', innerText: 'mail', badge: 3 },
              ],
            },
            {
              c: 'MDHeaderRow',
              tabBar: true,
              ripple: true,
              children: ['Next', 'Past', 'Mine'].map(link),
            },
          ],
        },
        {
          c: 'MDDrawer',
          children: [
            { c: 'MDText', type: 'title', innerText: 'The club' },
            { c: 'MDNavigation', children: ['Rides', 'Members', 'News'].map(link) },
          ],
        },
        {
          c: 'MDContent',
          type: 'main',
          children: [
            {
              c: 'MDContent',
              type: 'section',
              default: true,
              children: [
                {
                  c: 'MDContent',
                  type: 'grid',
                  children: [
                    cell('Eight columns', { cols: 8, phoneCols: 4 }),
                    cell('Four', { cols: 4, phoneCols: 2 }),
                    cell('Not on phones', { cols: 6, hidePhone: true }),
                  ],
                },
              ],
            },
            { c: 'MDContent', type: 'section', innerText: 'Rides of the past' },
            { c: 'MDContent', type: 'section', innerText: 'Rides that you have joined' },
          ],
        },
      ],
    }),
  ],
};
