import type { ElementConfig } from '../../../shared/wire/element-config.ts';
import type { Example } from '../example.ts';

const commands = [
  { n: 'Edit', v: 'edit', src: 'ion:create', s: 'primary' },
  { n: 'Delete', v: 'delete', src: 'ion:trash', s: 'danger' },
];

const row = (place: number): ElementConfig => ({
  id: `row${place}`,
  c: 'Container',
  rowpos: place,
  layout: 'horizontal',
  events: ['onClick'],
  s: { alignItems: 'center', height: '48px', background: '#fff', borderBottom: '1px solid #ddd' },
  children: [
    { id: `sorter${place}`, c: 'ListSorter', s: { flex: 'none', margin: '0 12px' } },
    { id: `name${place}`, c: 'Span', innerText: `Row ${place}` },
    { id: `menu${place}`, c: 'SwipeMenu', commands, events: ['onSwipeSelected'] },
  ],
});

/** Rows of a list that are swiped and sorted. */
export const rows: Example = {
  elements: [
    {
      id: 'list',
      c: 'Container',
      s: { height: '400px', margin: '20px', overflow: 'auto', border: '1px solid #ddd' },
      children: Array.from({ length: 20 }, (_, place) => row(place)),
    },
  ],
};
