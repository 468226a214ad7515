import { afterEach, expect, test, vi } from 'vitest';
import { lendLauncher, PhoneApp } from '../../test/setup/phone-app.ts';
import { failure, PluginRecorder } from '../../test/setup/plugin-recorder.ts';
import { launcher } from '../shared/bridge/phone.ts';
import { plugins } from '../shared/bridge/plugins.ts';
import { lend } from '../web/phone/host.ts';
import './barcode-scanner/phone.ts';
import './ble/phone.ts';
import './sms/phone.ts';
import './touchid/phone.ts';

const phone = new PluginRecorder('bluetoothle', 'cordova.plugins.barcodeScanner', 'plugins.touchid', 'sms');
const [club, other] = [new PhoneApp(), new PhoneApp('Other')];
lendLauncher(club, other);

afterEach(() => {
  phone.answers = {};
  phone.silent.clear();
  for (const made of [phone.calls, club.sent, other.sent]) made.length = 0;
});

const failed = failure({ code: 7 });
const directly = { replaceLineBreaks: true, android: { intent: '' } };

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
