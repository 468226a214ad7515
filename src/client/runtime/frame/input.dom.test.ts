import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { elementOf, FakeServer, nodeOf } from '../../../../test/setup/client.ts';
import { appContainer, Client } from '../namespace.ts';

let server: FakeServer;

beforeEach(() => {
  vi.useFakeTimers();
  server = new FakeServer();
  server.open(
    { id: 'list', class: 'Element', children: [{ id: 'row', class: 'Element' }] },
    { id: 'other', class: 'Input' },
  );
  vi.advanceTimersByTime(200);
});
afterEach(() => {
  server.frame.removeAddedObjects();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const at = (screenX: number): object => ({ screenX });

function fire(id: string, type: string, touches: object[] = [at(200)]): void {
  const event = new Event(type, { bubbles: true });
  Object.assign(event, { touches, changedTouches: touches });
  nodeOf(id).dispatchEvent(event);
}

test.each([
  ['a touch, then its list scrolls', ['row touchstart', 99, 'list scroll'], true],
  ['a touch elsewhere', ['other touchstart', 50, 'list scroll'], false],
  ['a scroll much later', ['row touchstart', 100, 'list scroll'], false],
  ['a list that scrolls is touched', ['list scroll', 99, 'row touchstart'], true],
  ['a list has scrolled under the mouse', ['list scroll', 199, 'row mouseup'], true],
  ['a list has scrolled some time ago', ['list scroll', 200, 'row mouseup'], false],
])('%s: is the click prevented?', (_, steps, prevented) => {
  const listener = vi.fn();
  server.frame.registerPreventListener('x', listener);
  for (const step of steps) {
    if (typeof step === 'number') vi.advanceTimersByTime(step);
    else fire(...(step.split(' ') as [string, string]));
  }
  expect([server.frame.isClickPrevented(), listener.mock.calls.length]).toEqual([
    prevented,
    Number(prevented),
  ]);
});

test.each([
  ['left', [10], 80, 150, ['left']],
  ['right', [screen.width - 10], screen.width - 80, 150, ['right']],
  ['too short', [10], 60, 150, []],
  ['too slow', [10], 80, 200, []],
  ['from inside', [40], 200, 50, []],
  ['two fingers', [10, 20], 80, 150, []],
])('a swipe from the edge: %s', (_, from, to, ms, sides) => {
  const gesture = vi.spyOn(server.frame, 'edgeGesture');
  fire('row', 'touchstart', from.map(at));
  vi.advanceTimersByTime(ms);
  fire('row', 'touchmove', [at(to)]);
  fire('row', 'touchmove', [at(to)]);
  expect(gesture.mock.calls.flat()).toEqual(sides);
});

test('a row of resizes ends in one event, after the screens have heard of it', () => {
  const resized = vi.spyOn(elementOf('row'), 'onResize');
  vi.spyOn(server.frame.device, 'updateProp').mockImplementation(() => {});
  for (let i = 0; i < 3; i++) {
    window.onresize!(new UIEvent('resize'));
    vi.advanceTimersByTime(99);
  }
  expect(server.events()).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(resized).toHaveBeenCalledTimes(1);
  expect(server.events()).toEqual([{ id: 'onResize', content: { width: 0, height: 0 } }]);
});

test('going back is an event, unless it closes a dialog over the page or the app is gone', () => {
  const back = (): unknown[] => {
    server.frame.historyPush({ page: 1 });
    const state = history.state as unknown;
    server.frame.historyPush({});
    window.dispatchEvent(new PopStateEvent('popstate', { state }));
    return server.events();
  };
  const dialog = document.createElement('dialog'); // as that for a photo
  document.body.append(dialog);
  dialog.showModal();
  expect([back(), dialog.open]).toEqual([[], false]);
  expect(back()).toEqual([{ id: 'onHistoryPop', content: { page: 1 } }]);
  server.frame.removeAddedObjects();
  expect(back()).toEqual([]);
});

test('a press on "back" counts again when the answer to the one before is shown', () => {
  const back = vi.spyOn(history, 'back').mockReturnValue();
  const { frame } = server;
  frame.goBack = () => false; // the server side is to answer
  frame.historyPush({});
  const state = history.state as unknown;
  frame.historyPush({});
  const press = (): number => (frame.history.back(), back.mock.calls.length);
  const seen = [press()];
  window.dispatchEvent(new PopStateEvent('popstate', { state }));
  seen.push(press());
  frame.paused = true;
  server.send({ obj: 'row', id: 'updateElement', cnt: {} });
  seen.push(press());
  frame.paused = false;
  frame.processCache();
  expect([...seen, press()]).toEqual([1, 1, 1, 2]);
});

test('a key pressed on no element goes to the topmost screen', () => {
  server.send({
    id: 'openView',
    cnt: { id: 'top', type: 'view', req: {}, elements: [{ id: 'in-top', class: 'Element' }] },
  });
  for (const id of ['row', 'in-top']) elementOf(id).cmdKey = 'F5';
  const activated = ['row', 'in-top'].map((id) => vi.spyOn(elementOf(id), 'activate'));
  appContainer().dispatchEvent(new KeyboardEvent('keydown', { keyCode: 116 } as KeyboardEventInit));
  expect(activated.map(({ mock }) => mock.calls.length)).toEqual([0, 1]);
});

test('the start waits for the cookies of the shell', () => {
  server.frame.waitingForCookies = true;
  const answer = {
    obj: 'device-lscookies',
    id: 'getCookiesCB',
    content: { result: { a: 1 } },
    source: 'shell',
  };
  server.frame.sendEvents([answer]);
  expect(server.events()).toMatchObject([{ id: 'onStart', cookies: { a: 1 } }, { id: 'defineStyle' }]);
  server.frame.sendEvents([answer]);
  expect(server.events()).toEqual([answer]);
  delete Client.proxy;
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  server.frame.sendEvents([{ id: 'x' }]);
  expect(log).toHaveBeenCalledWith('no proxy set');
});
