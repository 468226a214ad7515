import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { UiEvent } from '../../shared/wire/ui-event.ts';
import { Client } from './namespace.ts';
import { joinServer, LocalProxy } from './proxy.ts';

const session = { id: 'S1' };
let received: unknown[];
/** Scripts do not load here; the tests say when they have. */
let scripts: HTMLScriptElement[];

beforeEach(() => {
  received = [];
  scripts = [];
  vi.spyOn(document.head, 'append').mockImplementation((script) => void scripts.push(script as never));
  joinServer({
    createSession: () => session,
    takeFiles: () => Promise.resolve(''),
    processAppMessage: ({ content }) => void received.push(...content),
    classesToLoad: ['../server/classes/CVDB/Utente', '../server/classes/Main'],
  });
  LocalProxy.session = session;
  Client.mainFrame = { processRequest: (list: unknown[]) => void received.push(...list) } as never;
  vi.stubGlobal('OfflineBuild', true);
});

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  for (const name of ['Proxy', 'mainFrame', 'resourceHive']) delete Client[name];
});

test('neither side can change what the other holds, and bytes of the phone arrive as they are', () => {
  const command = { obj: 'e1', id: 'updateElement', cnt: { value: 'a' } };
  const photo = { obj: 'device-camera', id: 'getPictureCB', content: { result: new Uint8Array(2) } };
  LocalProxy.send(session, [command]);
  LocalProxy.send({}, [photo, { ...command, id: 'onClick' } as UiEvent]);
  expect(received).toEqual([command, photo, { ...command, id: 'onClick' }]);
  expect(received.map((message, i) => message === [command, photo][i])).toEqual([false, true, false]);
});

test('classes load one after the other, the app itself last', () => {
  const done = vi.fn();
  Client.resourceHive = 'file:///data/';
  LocalProxy.loadClasses('club', 'v2', done);
  for (let i = 0; i < 3; i++) {
    expect([scripts.length, done.mock.calls.length]).toEqual([i + 1, 0]);
    scripts[i]!.onload!(new Event('load'));
  }
  expect(done).toHaveBeenCalledOnce();
  expect(scripts.map(({ src }) => src)).toEqual([
    'file:///data/apps/club/server/classes/CVDB/Utente.js?v2',
    'file:///data/apps/club/server/classes/Main.js?v2',
    'file:///data/apps/club/server/app.js?v2',
  ]);
});

test('a class that does not load ends the start', () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const done = vi.fn();
  LocalProxy.loadClasses(undefined, undefined, done);
  const [script] = scripts;
  script!.onerror!(new Event('error'));
  expect(error).toHaveBeenCalledWith(`Error while loading script ${script!.src}`);
  expect([scripts.length, done.mock.calls.length]).toEqual([1, 0]);
  expect(script!.src).toMatch(/\/server\/classes\/CVDB\/Utente\.js$/);
});
