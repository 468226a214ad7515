import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Requirements, ViewConfig } from '../../../shared/wire/element-config.ts';
import { FakeServer } from '../../../../test/setup/client.ts';
import { Client } from '../namespace.ts';

let server: FakeServer;
/** Scripts that were asked for. */
let asked: string[];

const script = { type: 'jc', name: '' } as const;
const view = (id: string, req: Requirements, elements: ViewConfig['elements'] = []): ViewConfig => ({
  id,
  type: 'view',
  req,
  elements,
});

beforeEach(() => {
  vi.useFakeTimers();
  server = new FakeServer();
  asked = [];
  server.frame.loadScript = (address) => void asked.push(address);
});
afterEach(() => void vi.useRealTimers());

test('a screen waits for all its files, also those of its parts; they load one by one', () => {
  const part = view('part', { b: script });
  server.send({
    id: 'openView',
    cnt: view('v', { a: script }, [{ id: 'box', class: 'Element', children: [part] }]),
  });
  server.send({ id: 'historyPush', cnt: { title: 'later' } });
  expect(asked).toEqual(['a']);
  server.frame.reqComplete('a');
  expect([asked, server.frame.views]).toEqual([['a', 'b'], []]);
  server.frame.reqComplete('b', true); // a file that fails does not keep the screen away
  expect(server.frame.views.map(({ id }) => id)).toEqual(['v']);
  expect(document.title).toBe('later');
  expect(Client.eleMap['part']).toBeDefined();
  server.send({ id: 'openView', cnt: view('w', { a: script }) });
  expect(server.frame.views).toHaveLength(2);
});

test.each([[['error', 'load']], [['error', 'error', 'load']], [['error', 'error', 'error']]])(
  'a script is asked for again when its request fails: %j',
  async (answers) => {
    Reflect.deleteProperty(server.frame, 'loadScript');
    server.send({ id: 'openView', cnt: view('v', { a: script }) });
    for (const answer of answers) {
      expect(server.frame.views).toHaveLength(0);
      document.querySelector('script[src="a.js"]')!.dispatchEvent(new Event(answer));
      await vi.advanceTimersByTimeAsync(1000);
    }
    expect(server.frame.views).toHaveLength(1);
  },
);

const address = 'https://maps.test/api?callback=Client.callback';

test.each([
  ['after the load', [address, 'callback'], 0],
  ['before the load', ['callback', address], 0],
  ['never', [address], 15_000],
])('a library calls back %s', (_, steps, wait) => {
  server.send({ id: 'openView', cnt: view('v', { [address]: script }) });
  const last = steps.pop()!;
  for (const step of steps) server.frame.reqComplete(step);
  if (last !== address || wait) expect(server.frame.views).toHaveLength(0);
  server.frame.reqComplete(last);
  if (wait) expect(server.frame.views).toHaveLength(0);
  vi.advanceTimersByTime(wait);
  expect(server.frame.views).toHaveLength(1);
  expect(server.frame.requireMap.get(address)).toBe('complete');
});

test('a type that nobody loads holds nothing up', () => {
  server.send({ id: 'openView', cnt: view('v', { x: { type: 'new' as 'jc', name: '' } }) });
  expect(server.frame.views).toHaveLength(1);
});

test('the style of the app stands behind the required sheets, and only the last one counts', () => {
  document.head.innerHTML = '<meta charset="utf-8">';
  server = new FakeServer();
  vi.spyOn(server.frame, 'loadRequirements').mockReturnValue(true);
  const load = (css: string, theme?: object): void =>
    server.send({ id: 'loadStyle', cnt: { css, svg: ['<svg id="icons"><symbol/></svg>'], req: {}, theme } });
  load('a {}');
  load('b {}', { exitUrl: 'x' });
  load('');
  server.frame.loadCss('one');
  server.frame.loadCss('two');
  const head = [...document.head.children].map((node) => node.getAttribute('href') ?? node.textContent);
  expect(head).toEqual(['', 'two.css', 'one.css', 'b {}']);
  expect(server.frame.theme).toEqual({});
  expect(document.body.firstElementChild!.id).toBe('icons');
  server.frame.removeAddedObjects();
  expect([document.head.children.length, document.querySelector('svg')]).toEqual([1, null]);
});

test('the shell hears of the start once, when the first screens stand', () => {
  const post = vi.spyOn(server.frame.device, 'post');
  server.frame.sid = 's';
  server.open();
  server.open();
  server.frame.paused = true;
  server.send({ id: 'closePopup' });
  vi.advanceTimersByTime(300);
  expect(post).not.toHaveBeenCalled();
  server.frame.paused = false;
  vi.advanceTimersByTime(300);
  expect(post.mock.calls).toEqual([[{ viewmsg: 'appStarted', params: { sid: 's' } }]]);
});
