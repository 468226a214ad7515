import { beforeEach, expect, test } from 'vitest';
import { FakeClient, sent, startProcess, turns } from '../../../test/setup/session.ts';
import { outcome } from '../../../test/setup/waiting.ts';
import type { Waiting } from '../../shared/coroutine.ts';
import type { UiCommand } from '../../shared/wire/ui-command.ts';
import { setHost } from '../core/host.ts';
import { state } from '../core/process/state.ts';
import type { DevicePlugins } from '../core/services.ts';
import { openSession, setSessionClass, Session, type Session as Club } from '../core/session/session.ts';
import type { Device } from './device.ts';
import { installPlugins } from './plugin-proxies.ts';

class Phone extends Session {
  override initSession(): void {
    this.theme = { ionPlatform: 'md' };
    installPlugins(this);
  }
}

let client: FakeClient;
let device: Device & DevicePlugins;

beforeEach(async () => {
  startProcess();
  setSessionClass(Phone);
  client = new FakeClient();
  await client.start();
  device = client.session.device as typeof device;
});

/** The commands that leave for the client while something runs. */
async function commands(work: () => unknown): Promise<UiCommand[]> {
  const before = sent.length;
  work();
  await turns();
  return client.commandsSince(before);
}

const answer = (obj: string, id: string, content: object): Promise<UiCommand[]> =>
  client.send({ obj: `device-${obj}`, id, content });

test.each<[string, () => void, Partial<UiCommand>]>([
  ['named arguments', () => device.vibration.vibrate(500), { cnt: { time: 500 } }],
  ['a zero', () => device.notification.setBadge(0), { cnt: { count: 0 } }],
  ['no arguments', () => device.geolocation.clearWatch(), { cnt: {} }],
  ['nobody who waits', () => void device.sqlite.query('1', 'commit'), { cbId: null }],
  ['what belongs to the device', () => device.keepAwake(false), { obj: 'device-device', cnt: false }],
])('a request with %s', async (_, request, expected) => {
  expect(await commands(request)).toEqual([expect.objectContaining(expected)]);
});

test('each caller gets the answer to its own request, in whatever order they come', async () => {
  const got: unknown[] = [];
  const told = (name: string) => (result?: unknown, error?: unknown) => void got.push([name, result, error]);
  const requests = await commands(() => {
    device.notification.getBadge(told('first'));
    device.notification.getBadge(told('second'));
    function* register(): Waiting<string> {
      return yield* device.notification.register('club');
    }
    outcome(register()).then(told('waiting'), (error: unknown) => told('waiting')(null, error));
  });
  const [first, second, register] = requests.map(({ cbId }) => cbId);
  await answer('notification', 'getBadgeCB', { result: 2, cbId: second });
  await answer('notification', 'getBadgeCB', { error: 'no badge', cbId: first });
  await answer('notification', 'getBadgeCB', { result: 3, cbId: first });
  await answer('notification', 'registerCB', { result: 'gcm-1', cbId: register });
  expect(got).toEqual([
    ['second', 2, undefined],
    ['first', undefined, 'no badge'],
    ['waiting', 'gcm-1', undefined],
  ]);
  const late = device.notification.getBadge();
  await turns();
  await expect(outcome(late)).rejects.toThrow('where you call it');
});

test('the key that signs pushes stays on the server, and is there when the browser has registered', async () => {
  const keys = { publicKey: 'open', privateKey: 'secret', mailTo: 'mailto:club' };
  const got: unknown[] = [];
  const requests = await commands(() => {
    function* register(): Waiting<string> {
      return yield* device.notification.register('', { keys, resubscribe: true });
    }
    void outcome(register()).then((token) => got.push(token));
    device.notification.register('', { keys }, (token) => void got.push(token));
  });
  expect(requests[0]!.cnt).toEqual({
    senderID: '',
    options: { keys: { publicKey: 'open' }, resubscribe: true },
  });
  expect(JSON.stringify(requests)).not.toContain('secret');
  const token = { endpoint: 'https://push.test/1' };
  for (const { cbId } of requests) {
    await answer('notification', 'registerCB', { result: { token, keys: { publicKey: 'open' } }, cbId });
  }
  expect(got).toEqual([
    { token, keys },
    { token, keys },
  ]);
});

test('the answer to an alert reaches nobody else who waits for a dialog', async () => {
  const got: unknown[] = [];
  const [, , question] = await commands(() => {
    device.notification.alert('first', undefined, undefined, (whole) => void got.push(whole));
    device.notification.alert('second');
    device.notification.confirm('Sure?', undefined, undefined, (button) => void got.push(button));
  });
  expect(await answer('notification', 'alertCB', { result: 'OK', cbId: null })).toEqual([
    { id: 'closePopup' },
  ]);
  const [cbId] = device.cbmap!.keys();
  await answer('notification', 'alertCB', { result: 'OK', cbId });
  await answer('notification', 'confirmCB', { result: 1, cbId: question!.cbId });
  expect(got).toEqual([{ result: 'OK', cbId }, 1]);
  expect(device.cbmap!.size).toBe(0);
});

test('a client tells its properties, and replaces neither code nor settings nor links', async () => {
  const changes: object[] = [];
  device.onChange = (properties) => void changes.push(properties);
  const { app, notification } = device;
  const hostile = {
    app: 1,
    cb: 1,
    cbmap: 1,
    notification: 1,
    onChange: 1,
    constructor: 1,
    isMobile: true,
    anything: 1,
  };
  const own = { language: 'pt-BR', model: 'P7', _isMobile: true, operatingSystem: 'ios' };
  const properties = { ...JSON.parse('{"__proto__":{"x":1}}'), ...hostile, ...own, timeZone: 'Europe/Rome' };
  await client.send({ id: 'onSetDeviceProperties', content: { properties } });
  expect(device).toMatchObject({ ...own, app, notification, cb: expect.any(Function) });
  expect(['x', 'timeZone', 'anything'].filter((name) => name in device)).toEqual([]);
  expect(changes).toHaveLength(1);
  const { locale, theme, langCode } = client.session;
  expect([locale.timeZone, theme['ionPlatform'], langCode]).toEqual(['Europe/Rome', 'ios', 'it']);

  const push = { plugin: 'notification', push: 1, certPath: '/x', onClick: 1, version: '2' };
  await answer('ui', 'setProp', push);
  expect(notification).toMatchObject({ push: expect.any(Function), version: '2' });
  expect([notification.certPath, notification.onClick, changes.length]).toEqual([undefined, undefined, 1]);
});

test.each([
  [undefined, ['smartphone', 'vertical', 'other', false], ['smartphone', 'vertical', 'server', false]],
  [{ uuid: 'u' }, undefined, ['none', undefined, 'server', true]],
])('with the phone %j, a browser changes the viewport: %j', async (phone, change, joining) => {
  state.phDeviceConnected = phone;
  try {
    const content = { devicetype: 'smartphone', orientation: 'vertical', origin: 'other', physical: false };
    const [command] = await client.send({ id: 'onChangeViewport', content });
    expect((command!.cnt as { params?: unknown } | undefined)?.params).toEqual(change);
    const [first] = await commands(() => device.sendViewport());
    expect(first).toEqual({ obj: 'device-ui', id: 'setViewport', cnt: { params: joining } });
  } finally {
    state.phDeviceConnected = undefined;
  }
});

test('the shell keeps cookies, for one caller at a time', async () => {
  const { lscookies, app } = device;
  app.cookies = { b: 1 };
  const got: object[] = [];
  const [request] = await commands(() => lscookies.getCookies((cookies) => void got.push({ ...cookies })));
  expect(request).toEqual({ obj: 'device-lscookies', id: 'getCookies' });
  expect(() => lscookies.getCookies()).toThrow('error: you are already reading the cookies');
  await answer('lscookies', 'getCookiesCB', { result: { a: 2 } });
  expect(got).toEqual([{ a: 2, b: 1 }]);
});

/** Proxy, method, its arguments, what is sent, and what a second caller hears. */
test.each<[string, string, unknown[], unknown, string?]>([
  ['barcodeScanner', 'scan', [], undefined, 'error: already scanning'],
  ['contacts', 'read', [42], '42', 'error: already reading a contact'],
  [
    'contacts',
    'find',
    ['a', 'b', 'c'],
    { filter: 'a', desired: 'b', fields: 'c' },
    'error: already searching contacts',
  ],
  [
    'notification',
    'confirm',
    [{ a: 1 }, 'T', ['OK', 2]],
    { message: '{"a":1}', title: 'T', buttonLabels: ['OK', '2'] },
    'error: already notifying',
  ],
  ['compass', 'watchHeading', [50], { frequency: 50 }],
  ['vibration', 'vibrate', [500], 500],
])('the older proxy of %s: %s', async (plugin, method, args, cnt, busy) => {
  setSessionClass(Session);
  client = new FakeClient();
  await client.start();
  device = client.session.device as typeof device;
  const proxy = device[plugin] as Record<string, (...values: unknown[]) => void>;
  const got: unknown[] = [];
  const request = { obj: `device-${plugin}`, id: method, ...(cnt === undefined ? {} : { cnt }) };
  expect(await commands(() => proxy[method]!(...args, (whole: unknown) => got.push(whole)))).toEqual([
    request,
  ]);
  if (busy) {
    expect(() => proxy[method]!(...args)).toThrow(busy);
    await answer(plugin, `${method}CB`, { error: 'none' });
    await answer(plugin, `${method}CB`, { result: 1 });
    expect(got).toEqual([{ error: 'none' }]);
  }
  expect(await commands(() => device.readStates())).toEqual(method.startsWith('watch') ? [request] : []);
});

test('an older alert that nobody waits for leaves the next question pending', async () => {
  setSessionClass(Session);
  client = new FakeClient();
  await client.start();
  const { notification } = client.session.device;
  notification.alert('Ciao');
  const got: unknown[] = [];
  notification.confirm('Sure?', undefined, undefined, (whole) => void got.push(whole));
  await answer('notification', 'alertCB', { result: 'OK' });
  await answer('notification', 'confirmCB', { result: 1 });
  expect(got).toEqual([{ result: 1 }]);
});

test('on a phone, pictures come as files, and only the phone prints pages and sends no pushes', async () => {
  const posted: UiCommand[] = [];
  setHost({ mode: 'page', send() {}, exit() {}, install() {} });
  delete state.parentType;
  const phone: Club = openSession('S1');
  phone.proxy = { send: (_, list) => void posted.push(...list) };
  const { camera, notification, pdf } = phone.device;
  const { fs } = state;
  state.fs = { file: (path: string, type?: string) => ({ path, type }) } as never;
  let picture: unknown;
  camera.onUpload = (file) => (picture = file);
  const file = [{ path: 'uploaded/1.jpg', type: 'permanent' }];
  phone.processRequest([
    { obj: camera.id, id: 'onPreUpload', content: { file } },
    { obj: camera.id, id: 'onPreUpload', content: { err: 'full' } },
  ]);
  expect(picture).toEqual(file[0]);
  let refusal: unknown;
  notification.push({ body: 'x' }, 'gcm-1', (outcome) => (refusal = outcome));
  expect([refusal, notification.generateKeys()]).toEqual([expect.any(Error), null]);
  pdf.fromData('<p>', { documentSize: 'A4' });
  await turns();
  const cnt = { html: '<p>', options: { documentSize: 'A4' } };
  expect(posted.at(-1)).toEqual({ obj: 'device-pdf', id: 'fromData', cbId: null, cnt });
  state.fs = fs!;
  delete state.sessionMap['S1'];
});
