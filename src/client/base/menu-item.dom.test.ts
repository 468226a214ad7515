import { beforeEach, expect, test } from 'vitest';
import { FakeServer, nodeOf } from '../../../test/setup/client.ts';

let server: FakeServer;
beforeEach(() => void (server = new FakeServer()));

test.each<[string, object, string]>([
  ['lines stand in their order', { detail: 'below', caption: 'Name' }, 'Name|below'],
  ['markup is text', { caption: '<b>bold</b>' }, '<b>bold</b>'],
  ['a part of the name stands out', { caption: 'abcdefgh', hlpos: 2, hllen: 3 }, 'ab[cde]fgh'],
])('%s', (_, properties, expected) => {
  server.open({ id: 'item', class: 'MenuItem', ...properties });
  const look = (line: ChildNode): string =>
    [...line.childNodes]
      .map((at) => (at instanceof HTMLElement ? `[${at.textContent}]` : at.textContent))
      .join('');
  expect([...nodeOf('item').querySelector('.menu-item-right')!.childNodes].map(look).join('|')).toBe(
    expected,
  );
});

test('an empty text leaves what is there, and another image takes the place of the old one', () => {
  server.open({ id: 'item', class: 'MenuItem', className: 'own', caption: 'Name', image: 'svg:star' });
  const item = nodeOf('item');
  const images = (): string[] => [...item.children].map((node) => node.getAttribute('class')!);
  expect(item.querySelector('use')!.getAttribute('href')).toBe('#star');
  server.send({ obj: 'item', id: 'updateElement', cnt: { caption: '', image: '' } });
  expect([item.textContent, ...images()]).toEqual(['Name', 'menu-item-svg', 'menu-item-right']);
  server.send({ obj: 'item', id: 'updateElement', cnt: { image: 'cls:fa fa-star' } });
  expect([item.className, ...images()]).toEqual([
    'menu-item own',
    'menu-item-cls fa fa-star',
    'menu-item-right',
  ]);
});
