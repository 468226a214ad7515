import { beforeEach, expect, test } from 'vitest';
import { FakeServer, nodeOf } from '../../../../test/setup/client.ts';
import '../list/item.ts';
import { Ion } from '../platform.ts';
import './icon.ts';
import './text.ts';

let server: FakeServer;
beforeEach(() => {
  server = new FakeServer();
  Ion.platform = 'ios';
});

test.each<[string, object, string, object, string]>([
  ['IonIcon', { icon: 'camera' }, 'ion-ios-camera', { active: false }, 'ion-ios-camera-outline'],
  ['IonIcon', { icon: 'pin', className: 'a' }, 'ion-ios-pin a', { className: 'b' }, 'ion-ios-pin b'],
  ['IonIcon', { icon: 'club icon-up', color: 'dark' }, 'club icon-up', { color: 'light' }, 'club icon-up'],
  ['IonBadge', { color: 'primary', className: 'a' }, 'badge-primary a', { color: '' }, 'a'],
  ['IonBadge', { color: 'dark' }, 'badge-dark', { innerText: '3' }, 'badge-dark'],
  [
    'IonText',
    { textColor: 'dark', alignment: 'center' },
    'text-dark text-center',
    { backColor: 'light', className: 'a' },
    'text-dark back-light text-center a',
  ],
])('%s with %o has the classes "%s", after %o "%s"', (name, properties, before, change, after) => {
  server.open({ id: 'widget', class: name, ...properties });
  expect(nodeOf('widget').className).toBe(before);
  server.send({ obj: 'widget', id: 'updateElement', cnt: change });
  expect(nodeOf('widget').className).toBe(after);
});

test('an icon in a row of a list says so', () => {
  server.open({ id: 'row', class: 'IonItem', children: [{ id: 'icon', class: 'IonIcon', icon: 'pin' }] });
  expect(nodeOf('icon').className).toBe('item-icon ion-ios-pin');
});

test('another type keeps the text and its looks', () => {
  server.open({ id: 'text', class: 'IonText', innerText: 'News', className: 'a', style: { margin: '1px' } });
  expect(nodeOf('text').localName).toBe('p');
  server.send({ obj: 'text', id: 'updateElement', cnt: { type: 'h2' } });
  const { localName, textContent, className, style } = nodeOf('text');
  expect([localName, textContent, className, style.margin]).toEqual(['h2', 'News', 'a', '1px']);
  server.send({ obj: 'text', id: 'updateElement', cnt: { type: '' } });
  expect(nodeOf('text').localName).toBe('p');
});

test('a picture is said of the image, all else of its frame', () => {
  server.open({ id: 'avatar', class: 'IonAvatar', src: 'anna.png', className: 'a' });
  const image = nodeOf('avatar').querySelector('img')!;
  expect([image.getAttribute('src'), nodeOf('avatar').className]).toEqual(['anna.png', 'a']);
  server.send({ obj: 'avatar', id: 'updateElement', cnt: { src: '' } });
  expect(image.hasAttribute('src')).toBe(false);
});
