import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import { FakeServer, nodeOf } from '../../../../test/setup/client.ts';
import { Client } from '../namespace.ts';

let server: FakeServer;
/** Commands as the frame runs them. */
let run: unknown[];

const slow = (n: number): UiCommand => ({ id: 'alert', cnt: n });
const update = (cnt: object): UiCommand => ({ obj: 'a', id: 'updateElement', cnt });

beforeEach(() => {
  vi.useFakeTimers();
  server = new FakeServer();
  server.open({ id: 'a', class: 'Input' });
  run = [];
  // Each takes longer than a run may last.
  server.frame.alert = (n) => {
    run.push(n);
    vi.advanceTimersByTime(11);
  };
});
afterEach(() => void vi.useRealTimers());

test('long work is cut into frames, but a change of the tree is completed with what follows', () => {
  vi.advanceTimersByTime(200); // the app has started
  Client.useAnimationFrame = true;
  server.send(slow(1), slow(2));
  expect(run).toEqual([]);
  vi.advanceTimersToNextFrame();
  expect(run).toEqual([1]);
  vi.advanceTimersToNextFrame();
  expect(run).toEqual([1, 2]);
  server.send({ obj: 'view', id: 'removeChild', cnt: 'none' }, slow(3), slow(4));
  vi.advanceTimersToNextFrame();
  expect(run).toEqual([1, 2, 3, 4]);
});

test('before the start commands run at once, and what is left comes with the next frames', () => {
  server = new FakeServer();
  Client.useAnimationFrame = true;
  server.frame.alert = (n) => {
    run.push(n);
    vi.advanceTimersByTime(11);
  };
  server.send(slow(1), slow(2));
  expect(run).toEqual([1]);
  vi.advanceTimersByTime(50);
  expect(run).toEqual([1, 2]);
});

test('a failing command is reported once a run, and the others go on', () => {
  server.send(
    update({ title: 'kept', exception: new Error('Bad'), lang: 'lost' }),
    { id: 'noSuchOperation' },
    { id: 'constructor' },
    { obj: 'a', id: 'toString' },
    { obj: 'gone', id: 'focus' },
    slow(1),
  );
  const error = { message: 'FE: Bad', stack: expect.any(String) as string };
  expect(server.events()).toEqual([
    { id: 'onUpdateElementError', content: { id: 'updateElement', obj: 'a', error } },
  ]);
  expect([nodeOf('a').title, nodeOf('a').lang, run]).toEqual(['kept', '', [1]]);
  server.send(update({ exception: { code: 7 } }));
  expect(server.events()[0]!.content).toMatchObject({ error: { message: 'FE: {"code":7}' } });
});

test('the end of the app replaces what came with it', () => {
  const terminate = vi.spyOn(server.frame, 'terminate').mockImplementation(() => {});
  server.frame.paused = true;
  server.send(slow(1));
  server.send(slow(2), { id: 'terminate' });
  server.frame.paused = false;
  server.frame.processCache();
  expect(run).toEqual([1]);
  expect(terminate).toHaveBeenCalledTimes(1);
});

test('a command may send commands: they run after it', () => {
  server.frame.setPhDevice = () => {
    server.send(slow(2));
    run.push(1);
  };
  server.send({ id: 'setPhDevice', cnt: {} }, slow(3));
  expect(run).toEqual([1, 3, 2]);
});

test.each([
  [{ cnt: { params: ['x', 'y'] } }, ['x', 'y']],
  [{ cnt: 'x' }, ['x']],
  [{ content: 'x' }, ['x']],
  [{ cnt: { params: 'no list' } }, [{ params: 'no list' }]],
])('an element gets %j as %j', (command, values) => {
  const operation = vi.fn();
  Client.eleMap['own'] = { id: 'own', operation };
  server.send({ obj: 'own', id: 'operation', ...command });
  expect(operation.mock.calls).toEqual([values]);
});
