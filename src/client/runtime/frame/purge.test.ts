import { expect, test } from 'vitest';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import { purge } from './purge.ts';

const update = (obj: string, cnt: object): UiCommand => ({ obj, id: 'updateElement', cnt });
const insertion: UiCommand = { obj: 'box', id: 'insertBefore', cnt: {} };

test.each([
  ['a value set again', [{ value: 1, src: 'a' }], [update('E', { value: 2 })], [{ src: 'a' }]],
  ['all set again', [{ value: 1 }, { src: 'a' }], [update('E', { value: 2, src: 'b' })], []],
  ['another element', [{ value: 1 }], [update('F', { value: 2 })], [{ value: 1 }]],
  [
    'an echo',
    [{ value: 1, clid: { value: 'c' } }],
    [update('E', { value: 2 })],
    [{ value: 1, clid: { value: 'c' } }],
  ],
  [
    'some entries of the style',
    [{ style: { color: 'red', width: '1px' } }],
    [update('E', { style: { color: 'blue' } })],
    [{ style: { width: '1px' } }],
  ],
  [
    'all entries of the style',
    [{ style: { color: 'red' } }],
    [update('E', { style: { color: 'blue' } })],
    [],
  ],
  [
    'entries after a whole style',
    [{ style: 'x:y' }],
    [update('E', { style: { color: 'blue' } })],
    [{ style: 'x:y' }],
  ],
  ['a whole style', [{ style: { color: 'red' } }], [update('E', { style: '' })], []],
  [
    'rows one after another',
    [{ list: { data: [1] } }],
    [update('E', { list: { data: [2] } })],
    [{ list: { data: [1] } }],
  ],
  [
    'what follows a change of the tree',
    [{ value: 1 }],
    [insertion, update('E', { value: 2 })],
    [{ value: 1 }],
  ],
])('%s', (_, waiting, incoming, left) => {
  const queue = waiting.map((cnt) => update('E', structuredClone(cnt)));
  purge(queue, incoming);
  expect(queue.map(({ cnt }) => cnt)).toEqual(left);
});

test('nothing is purged while a change of the tree waits', () => {
  const select = (selectedPage: number): UiCommand => update('pages', { selectedPage });
  const removal: UiCommand = { obj: 'pages', id: 'removeChild', cnt: { id: 'login' } };
  const queue = [select(2), removal];
  purge(queue, [select(0)]);
  expect(queue).toEqual([select(2), removal]);
});
