import { expect, test } from 'vitest';
import { drawnEvent } from './events.ts';
import { sizeOf } from './sizes.ts';

const broken = Error;

test.each([
  ['50%', '600.5px', { value: 300.25, percentage: '50%' }],
  ['50%', '', { value: '50%' }],
  ['50%', 'auto', broken],
  ['300px', '', { value: 300 }],
  ['auto', '', { value: 'auto' }],
  [400, '', { value: 400 }],
  ['20em', '', {}],
])('the size %s in a node of the height "%s"', (size, parent, expected) => {
  const read = (): unknown => sizeOf(size, () => parent);
  if (expected === broken) expect(read).toThrow('not possible to calculate');
  else expect(read()).toEqual(expected);
});

const columns = { columns: [], schema: { start: { dt: 'da' }, end: { dt: 'dt' } } };

test.each([
  [
    { start: '2026-05-01', end: '2026-05-02T10:00:00Z' },
    { start: '2026-05-01', end: new Date('2026-05-02T10:00:00Z') },
  ],
  [
    { '': '', title: '<b>', color: '#fff', className: 'a b-c', end: null },
    { '': '', title: '<b>', color: '#fff', className: 'a b-c', end: null },
  ],
  [{ color: 'red"><script>', backgroundColor: 'red;x:y', className: 'a"', url: 'bad' }, {}],
])('%o is drawn as %o', (members, expected) => {
  expect(drawnEvent(members, columns, (address) => address === 'bad')).toEqual(expected);
});
