import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { lendLauncher, PhoneApp } from '../../test/setup/phone-app.ts';
import { failure, PluginRecorder } from '../../test/setup/plugin-recorder.ts';
import './accelerometer/phone.ts';
import './background-location/phone.ts';
import './compass/phone.ts';
import './geolocation/phone.ts';

const phone = new PluginRecorder(
  'navigator.geolocation',
  'navigator.accelerometer',
  'navigator.compass',
  'BackgroundGeolocation',
);
const [club, other] = [new PhoneApp(), new PhoneApp('Other')];
lendLauncher(club, other);

beforeEach(() => {
  phone.silent = new Set(['watchPosition', 'watchAcceleration', 'watchHeading', 'on']);
  phone.answers = {};
});
afterEach(() => {
  club.stop();
  other.stop();
  for (const made of [phone.calls, club.sent, other.sent]) made.length = 0;
  vi.useRealTimers();
});
const told = (app: PhoneApp): unknown[] => app.sent.splice(0).map(({ id, content }) => [id, content]);

const place = { latitude: 0, longitude: 9.5, speed: null, accuracy: 12 };

test('a phone tells where it is, without what is zero', async () => {
  phone.answers['getCurrentPosition'] = { coords: place, timestamp: 7 };
  const options = { timeout: 9 };
  expect(await club.ask('geolocation', 'getCurrentPosition', { options })).toEqual({
    result: { accuracy: 12, longitude: 9.5 },
  });
  expect(phone.taken()).toEqual([['getCurrentPosition', options]]);
  phone.answers['getCurrentPosition'] = failure({ code: 1, message: 'Refused' });
  expect(await club.ask('geolocation', 'getCurrentPosition')).toEqual({ error: 'Refused' });
});

test.each([
  ['geolocation', 'watchPosition', { options: { timeout: 1 } }, { timeout: 1 }, 'onPosition'],
  ['accelerometer', 'watchAcceleration', { frequency: 50 }, { frequency: 50 }, 'onAcceleration'],
  ['compass', 'watchHeading', {}, {}, 'onHeading'],
])('apps that follow the %s have a watch each', (plugin, method, params, options, event) => {
  const report = (at: number): void => phone.calls[at]!.report({ coords: { speed: at + 1 }, x: 1 });
  for (const app of [club, other, club]) app.tell(plugin, method, params);
  const calls = [...phone.calls];
  expect(phone.taken()).toEqual([
    [method, options],
    [method, options],
    ['clearWatch', `${method} 1`],
    [method, options],
  ]);
  phone.calls.push(...calls);
  for (const at of [0, 1, 3]) report(at); // the first one is late
  expect([told(club), told(other)].map((events) => events.map(([id]: any) => id))).toEqual([
    [event],
    [event],
  ]);
  phone.taken();
  club.tell(plugin, 'clearWatch');
  club.tell(plugin, 'clearWatch');
  other.stop();
  expect(phone.taken()).toEqual([
    ['clearWatch', `${method} 4`],
    ['clearWatch', `${method} 2`],
  ]);
  calls[1]!.report({ coords: {} });
  expect([told(club), told(other)]).toEqual([[], []]);
});

test.each([
  ['geolocation', 'watchPosition', { code: 3, message: 'Too late' }, 'Too late'],
  ['accelerometer', 'watchAcceleration', 7, 'error'],
  ['compass', 'watchHeading', { code: 0 }, 'internal error'],
  ['compass', 'watchHeading', { code: 20 }, 'compass not supported'],
])('%s: the app hears that a watch fails', (plugin, method, error, text) => {
  club.tell(plugin, method);
  phone.calls[0]!.fail(error);
  expect(told(club)).toEqual([[expect.any(String), { error: text }]]);
});

test('a phone without a compass says so to those who would follow it', async () => {
  const { compass } = navigator as any;
  Object.defineProperty(navigator, 'compass', { value: undefined, configurable: true });
  club.tell('compass', 'watchHeading');
  expect(told(club)).toEqual([['onHeading', { error: 'compass not supported' }]]);
  expect(await club.ask('compass', 'getCurrentHeading')).toEqual({ error: 'This phone has no compass' });
  Object.defineProperty(navigator, 'compass', { value: compass, configurable: true });
});

test('a phone without the background service says so to each who starts it', () => {
  const { BackgroundGeolocation } = globalThis as any;
  Object.defineProperty(globalThis, 'BackgroundGeolocation', { value: undefined, configurable: true });
  for (const app of [club, other]) app.tell('backgroundLocation', 'start');
  const answer = ['startCB', { error: 'This phone has no BackgroundGeolocation' }];
  expect([told(club), told(other)]).toEqual([[answer], [answer]]);
  Object.defineProperty(globalThis, 'BackgroundGeolocation', {
    value: BackgroundGeolocation,
    configurable: true,
  });
});

test('the background service runs while an app listens', async () => {
  vi.useFakeTimers();
  const background = (app: PhoneApp, method: string, params?: object): void =>
    app.tell('backgroundLocation', method, params);
  const names = (): unknown[] => phone.taken().map(([name]) => name);
  for (const app of [club, other, club]) background(app, 'start');
  const [report] = phone.calls.filter(({ name }) => name === 'on').map((call) => call.report);
  expect(phone.taken().filter(([name]) => name === 'configure' || name === 'start')).toEqual([
    ['configure', expect.objectContaining({ desiredAccuracy: 100, stopOnTerminate: false })],
    ['start'],
  ]);
  report!({ id: 4 });
  vi.advanceTimersByTime(5000);
  const onLocation = ['onLocation', { id: 4 }];
  expect([told(club), told(other)]).toEqual([[onLocation], [onLocation]]);
  background(club, 'stop');
  expect(names()).toEqual([]);
  other.stop();
  expect(names()).toEqual(['stop']);
  report!({ id: 5 });
  expect([names(), told(club), told(other)]).toEqual([['stop'], [], []]);
  vi.advanceTimersByTime(19_999);
  expect(names()).toEqual([]);
  vi.advanceTimersByTime(60_000);
  expect(names()).toEqual(['finish']);

  background(club, 'configure', { options: {} });
  expect(phone.taken()).toContainEqual(['configure', {}]);
  background(club, 'start');
  expect(names()).toEqual(['start']);
  await club.ask('backgroundLocation', 'getLogEntries', { limit: 0 });
  expect(phone.taken()).toEqual([['getLogEntries', 100]]);

  club.sent.length = 0;
  background(club, 'showAppSettings');
  background(club, 'deleteLocation', { locationId: 3 });
  await vi.advanceTimersByTimeAsync(1);
  expect(phone.taken()).toEqual([['showAppSettings'], ['deleteLocation', 3]]);
  expect(club.sent).toEqual([]);
});

test('whoever stops leaves nothing behind', () => {
  for (let i = 0; i < 100; i++) {
    club.tell('geolocation', 'watchPosition');
    club.tell('accelerometer', 'watchAcceleration');
    club.tell('compass', 'watchHeading');
    club.tell('backgroundLocation', 'start');
    club.stop();
  }
  const count = (name: RegExp): number => phone.calls.filter((call) => name.test(call.name)).length;
  expect([count(/^watch/), count(/^clearWatch/), count(/^start$/), count(/^stop$/)]).toEqual([
    300, 300, 100, 100,
  ]);
});
