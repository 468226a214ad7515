import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { elementOf, FakeServer, nodeOf } from '../../../../test/setup/client.ts';
import { Client } from '../namespace.ts';

let server: FakeServer;

beforeEach(() => {
  server = new FakeServer();
  server.open({ id: 'a', class: 'Input' }, { id: 'box', class: 'Element' });
});
afterEach(() => {
  for (const name of ['clientRole', 'resourceHome', 'resourceOrigin']) delete Client[name];
});

const update = (cnt: object, obj = 'a'): void => server.send({ obj, id: 'updateElement', cnt });

test('a client drops the echo of its own change, and only that', () => {
  nodeOf<HTMLInputElement>('a').value = 'typed on';
  update({ value: 'typed', title: 'new', clid: { value: Client.id, title: 'other' } });
  expect(nodeOf('a')).toMatchObject({ value: 'typed on', title: 'new' });
});

test('what another client reports of its own page node changes nothing here', () => {
  update({ clientWidth: 300, clientHeight: 200, title: 'applied', clid: { clientWidth: 'other' } });
  expect(nodeOf('a').title).toBe('applied');
  expect(server.events()).toEqual([]);
});

test('what has no value is taken from the page, which would show the word "null" or let nobody type', () => {
  const { outerHTML } = nodeOf('a');
  const cnt = { placeholder: 'Name', maxLength: 5, title: 'Yours' };
  for (const set of [cnt, { placeholder: null, maxLength: null, title: null }]) update(set);
  expect(nodeOf('a').outerHTML).toBe(outerHTML);
});

test('an error belongs to the value that comes with it, whatever their order', () => {
  update({ errorText: 'Bad', value: 'x', className: 'own' });
  expect(elementOf('a').srvError).toEqual({ message: 'Bad', value: 'x' });
  update({ className: 'other' });
  expect(nodeOf('a').className).toBe('other element-invalid');
});

test.each([
  ['entries', { color: 'red' }, 'display: flex; color: red;'],
  ['entries as text', '{"color":"red"}', 'display: flex; color: red;'],
  ['an empty entry', { display: null }, ''],
  ['a whole style', 'color: red;', 'color: red;'],
  ['no style', '', ''],
  ['an important entry', { color: 'red !important' }, 'display: flex; color: red !important;'],
])('%s', (_, style, result) => {
  update({ style: { display: 'flex' } });
  update({ style });
  expect(nodeOf('a').style.cssText).toBe(result);
});

test('no style brings a hidden element back; it has its display when it is shown', () => {
  const { style } = nodeOf('a');
  update({ visible: false, style: { display: 'flex' } });
  for (const change of ['color: red', '', { display: 'block' }]) {
    update({ style: change });
    expect(style.display).toBe('none');
  }
  update({ visible: true });
  expect(style.display).toBe('block');
});

test('guests of a shared session see masked data', () => {
  Client.clientRole = 'guest';
  update({ ds: true, value: 'abc def', innerHTML: '<b>secret</b>', src: 'a.png' });
  expect(nodeOf('a')).toMatchObject({
    value: '*** ***',
    innerHTML: '********',
    src: expect.stringMatching(/a\.png$/),
  });
  expect(nodeOf('a').style.filter).toBe('blur(5px)');
  expect(elementOf('a').maskString('x'.repeat(60))).toBe(`${'*'.repeat(50)}...`);
  update({ ds: false, value: 'abc' });
  expect(nodeOf<HTMLInputElement>('a').value).toBe('abc');
});

test('an app in the page of its shell finds its own files', () => {
  Object.assign(Client, { resourceHome: 'https://x.test/app/client/', resourceOrigin: 'https://x.test' });
  const html = `<img src="/app/resources/a.png"> /resources/ <a href='resources/b'>"</a>`;
  update({ innerHTML: html, style: { backgroundImage: 'url(images/c.png)' } }, 'box');
  expect(nodeOf('box').innerHTML).toContain('src="https://x.test/app/resources/a.png"');
  expect(nodeOf('box').innerHTML).toContain('href="resources/b"');
  expect(nodeOf('box').style.backgroundImage).toContain('https://x.test/app/client/images/c.png');
  update({ innerHTML: null, style: { backgroundImage: null } }, 'box');
  expect([nodeOf('box').textContent, nodeOf('box').style.cssText]).toEqual(['', '']);
});

test('a test recorder sets values and raises events as a user would', () => {
  const node = nodeOf<HTMLInputElement>('a');
  const heard = vi.fn(({ type }: Event) => type);
  document.body.addEventListener('click', heard);
  document.body.addEventListener('input', heard);
  const set = (propName: string, propValue?: unknown, events?: string[]): void =>
    elementOf('a').setProperty({ propName, propValue, ...(events && { events }) });
  set('value', 'x', ['input']);
  set('click');
  set('title', 'x', ['input']);
  expect([node.value, node.title, heard.mock.results.map(({ value }) => value as string)]).toEqual([
    'x',
    '',
    ['input'],
  ]);
  node.onclick = () => {};
  set('click');
  expect(heard).toHaveBeenCalledTimes(2);
});

test('another tag takes over the content, the looks and the place', () => {
  update({ innerHTML: '<i></i>', className: 'c', style: { color: 'red' }, id: 'n' }, 'box');
  elementOf('box').changeTag('DIV');
  const old = nodeOf('box');
  elementOf('box').changeTag('section');
  expect(nodeOf('box').outerHTML).toBe('<section class="c" style="color: red;" id="n"><i></i></section>');
  expect([old.isConnected, nodeOf('box').isConnected]).toEqual([false, true]);
});
