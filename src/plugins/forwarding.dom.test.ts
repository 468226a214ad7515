import { afterEach, expect, test, vi } from 'vitest';
import { lendLauncher, PhoneApp } from '../../test/setup/phone-app.ts';
import { failure, PluginRecorder } from '../../test/setup/plugin-recorder.ts';
import { bridges, launcher } from '../shared/bridge/phone.ts';
import { plugins } from '../shared/bridge/plugins.ts';
import { lend } from '../web/phone/host.ts';
import './barcode-scanner/phone.ts';
import './ble/phone.ts';
import './facebook/phone.ts';
import './linkedin/phone.ts';
import './sms/phone.ts';
import './social-sharing/phone.ts';
import './touchid/phone.ts';

const phone = new PluginRecorder(
  ...['bluetoothle', 'cordova.plugins.barcodeScanner', 'plugins.touchid', 'sms', 'appAvailability'],
  ...['plugins.socialsharing', 'facebookConnectPlugin', 'cordova.plugins.LinkedIn'],
);
const [club, other] = [new PhoneApp(), new PhoneApp('Other')];
lendLauncher(club, other);

afterEach(() => {
  phone.answers = {};
  phone.silent.clear();
  for (const made of [phone.calls, club.sent, other.sent]) made.length = 0;
});

const failed = failure({ code: 7 });
const directly = { replaceLineBreaks: true, android: { intent: '' } };

/** Commands whose answer is just what the plugin gives. */
const forwarded = (plugin: string, rows: [string, object, unknown[]][]): typeof cases =>
  rows.map(([command, params, call]) => [
    ...([`${plugin} ${command}`, params, call] as const),
    ...([{ result: call[0] }, { error: { code: 7 } }] as const),
  ]);

/** What an app asks, what the plugin is asked, and the answers to its success and to its failure. */
const cases: [string, object, unknown[], object, object][] = [
  ['sms send', {}, ['send', '', '', directly], { result: 'ok' }, { result: { code: 7 } }],
  [
    'sms send',
    { number: '1', message: 'a', options: {} },
    ['send', '1', 'a', {}],
    { result: 'ok' },
    { result: { code: 7 } },
  ],
  ['sms hasPermission', {}, ['hasPermission'], { result: 'hasPermission' }, { result: { code: 7 } }],
  ['touchid isAvailable', {}, ['isAvailable'], { result: true }, { result: false }],
  ['touchid save', { key: 'k', password: 'p' }, ['save', 'k', 'p'], { result: true }, { error: { code: 7 } }],
  ['touchid has', { key: 'k' }, ['has', 'k'], { result: true }, { result: false }],
  ['touchid delete', { key: 'k' }, ['delete', 'k'], { result: true }, { result: false }],
  [
    'touchid verify',
    { key: 'k', message: 'm' },
    ['verify', 'k', 'm'],
    { result: 'verify' },
    { result: { code: 7 } },
  ],
  ...forwarded('socialSharing', [
    ['shareWithOptions', {}, ['shareWithOptions', {}]],
    ['shareWithOptions', { options: { url: 'u' } }, ['shareWithOptions', { url: 'u' }]],
    ['shareViaEmail', {}, ['shareViaEmail', 'Message', 'Subject']],
    [
      'shareViaEmail',
      { options: { message: 'm', subject: 's', toList: ['a'], fileList: ['f'] } },
      ['shareViaEmail', 'm', 's', ['a'], undefined, undefined, ['f']],
    ],
    ['canShareViaEmail', {}, ['canShareViaEmail']],
  ]),
  ['socialSharing checkAvailability', { scheme: 'a:' }, ['check', 'a:'], { result: true }, { result: false }],
  ...forwarded('facebook', [
    ['login', { permissions: [] }, ['login', ['public_profile']]],
    ['login', { permissions: ['email'] }, ['login', ['email']]],
    ['getLoginStatus', {}, ['getLoginStatus', false]],
    ['api', { path: 'me', permissions: ['a', 'b'] }, ['api', 'me', ['public_profile', 'a', 'b'], 'GET']],
  ]),
  ...forwarded('linkedin', [
    ['login', {}, ['login', ['r_basicprofile', 'r_emailaddress'], false]],
    ['login', { scopes: ['a'], prompt: true }, ['login', ['a'], true]],
    ['getActiveSession', {}, ['getActiveSession']],
    ['get', { path: 'p' }, ['getRequest', 'p']],
    ['post', { path: 'p', body: 'b' }, ['postRequest', 'p', 'b']],
    ['openProfile', { memberId: 'm' }, ['openProfile', 'm']],
  ]),
];

test.each(cases)('%s %j', async (command, params, values, succeeded, refused) => {
  const [plugin, name] = command.split(' ') as [string, string];
  lend({ device: { read: () => ({ platform: 'Android' }) as any, name: async () => '' } });
  expect(await club.ask(plugin, name, params)).toEqual(succeeded);
  expect(phone.taken()).toEqual([values]);
  phone.answers[values[0] as string] = failed;
  expect(await club.ask(plugin, name, params)).toEqual(refused);
});

test('an iPhone may always send messages', async () => {
  lend({ device: { read: () => ({ platform: 'iOS' }) as any, name: async () => '' } });
  expect(await club.ask('sms', 'hasPermission')).toEqual({ result: true });
  expect(phone.taken()).toEqual([]);
});

test('what belongs to the phone itself is not asked again', async () => {
  for (const plugin of ['facebook', 'linkedin']) {
    expect(await club.ask(plugin, 'init', { appId: 'a' })).toEqual({ result: 'OK' });
    expect(phone.taken()).toEqual([]);
    club.sent.length = 0;
    club.tell(plugin, 'logout');
    expect(phone.taken()).toEqual([['logout']]);
  }
  phone.answers['login'] = undefined;
  expect(await club.ask('linkedin', 'login')).toEqual({ result: 'OK' });
  club.sent.length = 0;
  club.tell('facebook', 'showDialog', { options: { method: 'share' } });
  await Promise.resolve();
  expect([phone.taken().at(-1), club.sent]).toEqual([['showDialog', { method: 'share' }], []]);
});

test('on a tablet the list of apps opens where the app has said last', async () => {
  void bridges['SocialSharing']!.start!();
  const { iPadPopupCoordinates: place } = (globalThis as any).plugins.socialsharing;
  expect(place()).toBe('0,0,300,300');
  await club.ask('socialSharing', 'shareWithOptions', {
    options: { rect: { left: 1, top: 2, width: 3, height: 4 } },
  });
  await other.ask('socialSharing', 'shareWithOptions');
  expect(place()).toBe('1,2,3,4');
});

test('one app scans at a time, and the back key that closes the scanner does nothing else', async () => {
  const pause = vi.spyOn(launcher, 'disableBackButton');
  phone.silent.add('scan');
  const first = club.ask('barcodeScanner', 'scan');
  expect(await other.ask('barcodeScanner', 'scan')).toEqual({ error: 'Already scanning' });
  phone.calls[0]!.report({ text: 'a1', format: 'QR_CODE', cancelled: false });
  expect(await first).toEqual({ result: 'a1' });
  const second = other.ask('barcodeScanner', 'scan');
  phone.calls[1]!.fail('No camera');
  expect(await second).toEqual({ error: 'No camera' });
  expect(pause.mock.calls).toEqual([[250], [250]]);
});

const told = (app: PhoneApp): unknown[] => app.sent.splice(0).map(({ id, content }) => [id, content]);
const continuing = {
  initialize: 'onChange',
  startScan: 'onScan',
  connect: 'onConnect',
  reconnect: 'onConnect',
  bond: 'onBond',
  subscribe: 'onSubscribe',
};

test.each(Object.entries(continuing))('Bluetooth: %s reports again and again', (command, event) => {
  phone.silent.add(command);
  const params = { address: 'a' };
  for (const app of [club, other]) app.tell('ble', command, { params });
  const [{ report, fail }] = phone.calls as [(typeof phone.calls)[0]];
  expect(phone.taken()).toEqual([
    [command, params],
    [command, params],
  ]);
  for (const at of [1, 2]) report({ at });
  expect(told(club)).toEqual([
    [`${command}CB`, { result: { at: 1 } }],
    [event, { at: 1 }],
    [event, { at: 2 }],
  ]);
  fail({ error: 'gone' });
  const answer = [`${command}CB`, { error: { error: 'gone' } }];
  expect([told(club), told(other)]).toEqual([command === 'initialize' ? [] : [answer], []]);
});

test('Bluetooth: all else is answered once', async () => {
  const single = Object.entries(plugins.ble.asks).filter(([name]) => !(name in continuing));
  for (const [command, names] of single) {
    const params = names.length ? { params: { address: 'a' } } : {};
    expect(await club.ask('ble', command, params)).toEqual({ result: command });
    expect(phone.taken()).toEqual([[command, ...Object.values(params)]]);
  }
  phone.answers = { read: failed, enable: failed };
  expect(await club.ask('ble', 'read')).toEqual({ error: { code: 7 } });
  club.sent.length = 0;
  club.tell('ble', 'disable');
  club.tell('ble', 'enable');
  expect(told(club)).toEqual([['enableCB', { error: { code: 7 } }]]);
});
