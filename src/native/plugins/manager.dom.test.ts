import { afterEach, expect, test, vi } from 'vitest';
import { PhoneApp } from '../../../test/setup/phone-app.ts';
import { bridges } from '../../shared/bridge/phone.ts';
import { loadBridges, startApp } from './manager.ts';

afterEach(() => {
  for (const name of Object.keys(bridges)) delete bridges[name];
  vi.useRealTimers();
});

test('requests reach the command that they name and nothing else', async () => {
  const app = new PhoneApp();
  bridges['SocialSharing'] = {
    start: () => {},
    commands: {
      share: async ({ text }) => text.length,
      shout: () => Promise.reject(new Error('Too loud')),
      refuse: () => Promise.reject('NOT_FOUND_ERR'),
      fail() {
        throw new Error('Broken');
      },
      sendCode: async () => () => 'a function',
    },
  };
  expect(await app.ask('socialSharing', 'share', { text: 'ciao' })).toEqual({ result: 4 });
  for (const [plugin, method, error] of [
    ['socialSharing', 'shout', 'Too loud'],
    ['socialSharing', 'refuse', 'NOT_FOUND_ERR'],
    ['socialSharing', 'fail', 'Broken'],
    ['socialSharing', 'start', 'Method not found'],
    ['socialSharing', 'toString', 'Method not found'],
    ['radio', 'play', 'Plugin not found'],
    ['constructor', 'keys', 'Plugin not found'],
  ] as const) {
    expect(await app.ask(plugin, method), `${plugin} ${method}`).toEqual({ error });
  }
  expect(await app.ask('socialSharing', 'sendCode')).toHaveProperty('error'); // it can't travel
});

test('a question without an id is answered, and a command without a result is not', async () => {
  const app = new PhoneApp();
  bridges['Files'] = {
    commands: {
      ask: async (_, request) => {
        request.method = '';
        request.plugin += 'd1';
        return 'yes';
      },
      tell() {},
    },
  };
  app.tell('files', 'tell');
  app.tell('files', 'ask');
  await vi.waitUntil(() => app.sent.length);
  expect(app.sent).toEqual([
    { obj: 'device-filesd1', id: 'CB', content: { result: 'yes', cbId: undefined }, destination: 'app' },
  ]);
});

test('what an app holds is released when it asks again, and when it stops', () => {
  const [club, other] = [new PhoneApp(), new PhoneApp('Other')];
  const released: string[] = [];
  let watches = 0;
  bridges['Compass'] = {
    commands: {
      watch(_, request) {
        const id = `${request.app.name} ${++watches}`;
        request.hold('watch', () => void released.push(id));
        request.sendEvent('Heading', id);
        request.sendEvent('Heading', id, 'needle');
      },
      clear: (_, request) => request.release('watch'),
    },
    stopApp: ({ name }) => void released.push(`${name} has stopped`),
  };
  for (const app of [club, other, club]) app.tell('compass', 'watch');
  expect(released).toEqual(['Club 1']);
  expect(other.sent.map(({ obj, id, content }) => [obj, id, content])).toEqual([
    ['device-compass', 'onHeading', 'Other 2'],
    ['needle', 'onHeading', 'Other 2'],
  ]);
  other.tell('compass', 'clear');
  other.stop();
  club.stop();
  expect(released).toEqual(['Club 1', 'Other 2', 'Other has stopped', 'Club 3', 'Club has stopped']);
});

/** What the scripts of bridges do, by address. */
const scripts = vi.hoisted(() => new Map<string, () => void>());
vi.mock('../../web/load.ts', () => ({
  loadScript: async (address: string) => {
    scripts.get(address)?.();
    return scripts.has(address);
  },
}));

test('the launcher waits for bridges that begin by themselves, but not for one that never answers or fails', async () => {
  vi.useFakeTimers();
  const complaints = vi.spyOn(console, 'error').mockImplementation(() => {});
  const done: string[] = [];
  const script = (name: string, start: () => Promise<unknown> | void) =>
    scripts.set(`js/plugins/${name.toLowerCase()}.js`, () => void (bridges[name] = { commands: {}, start }));
  script('Device', () => new Promise((ready) => setTimeout(ready, 500)).then(() => done.push('Device')));
  script('Keyboard', () => new Promise(() => {}));
  script('Notification', () => {
    throw new Error('no such plugin');
  });
  script('Compass', () => void done.push('Compass'));
  const names = ['SplashScreen', 'Device', 'Keyboard', 'Notification', 'Compass'];
  const loading = loadBridges(names).then(() => done.push('all'));
  await vi.advanceTimersByTimeAsync(1999);
  expect(done).toEqual(['Device']);
  await vi.advanceTimersByTimeAsync(1);
  await loading;
  expect(done).toEqual(['Device', 'all']);
  expect(complaints.mock.calls.map(([text]) => text)).toEqual([
    'The bridge Notification has not started:',
    'The bridge Keyboard has not started:',
  ]);
  const app = new PhoneApp();
  expect(() => startApp(app)).not.toThrow();
  app.stop();
  complaints.mockRestore();
});

test('another bridge comes with the first request for it, and answers in order', async () => {
  const [app, gone] = [new PhoneApp(), new PhoneApp('Gone')];
  startApp(app);
  const calls: string[] = [];
  scripts.set('js/plugins/compass.js', () => {
    bridges['Compass'] = {
      commands: {
        turn: ({ to }, { app: { name } }) => void calls.push(`${name} ${to}`),
        read: async () => 7,
      },
      start: () => void calls.push('start'),
      startApp: ({ name }) => void calls.push(`start ${name}`),
    };
  });
  await loadBridges(['Compass', 'Radio']);
  gone.tell('compass', 'turn', { to: 'east' });
  gone.stop();
  for (const to of ['north', 'south']) app.tell('compass', 'turn', { to });
  expect(await app.ask('compass', 'read')).toEqual({ result: 7 });
  expect(calls).toEqual(['start', 'start Club', 'Club north', 'Club south']);
  expect(await app.ask('radio', 'play')).toEqual({ error: 'Plugin not found' });
});
