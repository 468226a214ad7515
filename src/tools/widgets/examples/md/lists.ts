import type { Example } from '../../example.ts';
import { screenOf, type Part } from '../screen-of.ts';

const content = (type: string, innerText: string): Part => ({ c: 'MDListContent', type, innerText });

const rider = (name: string, icon: string): Part => ({
  c: 'MDListItem',
  rows: 2,
  children: [
    {
      c: 'MDListContent',
      children: [
        { c: 'MDListIcon', type: 'avatar', icon: 'person' },
        { c: 'Span', innerText: name },
        { c: 'MDListContent', type: 'sub-title', innerText: '12 rides' },
      ],
    },
    {
      c: 'MDListContent',
      type: 'secondary',
      children: [content('info', 'Guide'), { c: 'MDListAction', icon, events: ['onClick'] }],
    },
  ],
});

const menuAt = (position: string): Part => ({
  c: 'Container',
  style: { position: 'relative', display: 'inline-block' },
  children: [
    { c: 'MDButton', btnType: 'icon', icon: 'more_vert' },
    {
      c: 'MDMenu',
      position,
      ripple: true,
      children: [
        { c: 'MDMenuItem', innerText: 'Share', events: ['onClick'] },
        { c: 'MDMenuItem', innerText: 'Copy', disabled: true },
        { c: 'MDMenuItem', innerText: 'Delete', events: ['onClick'] },
      ],
    },
  ],
});

export const mdLists: Example = {
  family: 'md',
  elements: [
    screenOf({
      c: 'Container',
      children: [
        menuAt(''),
        { c: 'MDList', children: [rider('Anna', 'star'), rider('Bruno', 'star_border')] },
        {
          c: 'MDList',
          children: [
            {
              c: 'MDListItem',
              children: [
                {
                  c: 'MDListContent',
                  children: [
                    { c: 'MDListIcon', icon: 'place' },
                    { c: 'Span', innerText: 'Lake' },
                  ],
                },
              ],
            },
          ],
        },
        menuAt('top-left'),
      ],
    }),
  ],
};
