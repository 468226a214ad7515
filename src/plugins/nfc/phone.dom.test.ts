import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PhoneApp } from '../../../test/setup/phone-app.ts';
import { failure, PluginRecorder } from '../../../test/setup/plugin-recorder.ts';
import './phone.ts';
import type { TagOptions } from './tag-steps.ts';
import { textRecord } from './text-record.ts';

const phone = new PluginRecorder('nfc');
const [club, other] = [new PhoneApp(), new PhoneApp('Other')];

beforeEach(() => {
  phone.answers = {};
  phone.silent = new Set(['addNdefListener', 'addTagDiscoveredListener', 'addMimeTypeListener']);
});
afterEach(() => {
  for (const app of [club, other]) app.stop();
  for (const made of [phone.calls, club.sent, other.sent]) made.length = 0;
});

const listen = (app: PhoneApp, type: string, options?: TagOptions): void =>
  app.tell('nfc', 'listen', { type, options });
/** Holds a tag to the phone, for those who listen in this way. */
function hold(listener: string, tag: object): void {
  for (const { name, report } of phone.calls) {
    if (name === listener) report(Object.assign(new Event('ndef'), { tag }));
  }
}
const told = async (app: PhoneApp, count = 1): Promise<unknown[]> => {
  await vi.waitUntil(() => app.sent.length >= count);
  return app.sent.splice(0).map(({ content }) => content);
};
const operations = (): unknown[][] =>
  phone.taken().filter(([name]) => /^(erase|write|makeReadOnly)$/.test(name as string));

const old = textRecord('old');
const link = { tnf: 1, type: [0x55], id: [], payload: [0, 104, 105] };
const photo = { tnf: 2, type: [], id: [], payload: [1] };
const tag = { id: [4, -1], isWritable: true, ndefMessage: [link, photo] };
const added = (text: string, ...before: object[]): unknown[] => ['write', [...before, textRecord(text)]];

test('an app hears of tags and reads their texts', async () => {
  listen(club, 'tag');
  hold('addTagDiscoveredListener', tag);
  expect(await told(club)).toEqual([{ ...tag, id: '04ff', eventType: 'ndef', textMessage: ['hi'] }]);
});

test.each<[TagOptions, unknown[][], string]>([
  [{ write: 123 }, [added('123', old)], 'ok-wrote:123'],
  [{ write: '', erase: true }, [added('')], 'ok-wrote:'],
  [{ erase: true, makeReadOnly: true }, [['erase'], ['makeReadOnly']], 'ok-readonly'],
  [{ write: 0, makeReadOnly: true }, [added('0', old), ['makeReadOnly']], 'ok-readonly'],
])('the next tag goes through %j', async (options, calls, status) => {
  listen(club, 'ndef', options);
  hold('addNdefListener', { ndefMessage: [old] });
  expect(await told(club)).toEqual([status]);
  hold('addNdefListener', { ndefMessage: [old] });
  expect(await told(club)).toMatchObject([{ textMessage: ['old'] }]);
  expect(operations()).toEqual(calls);
});

test('a tag is locked only when it is written', async () => {
  phone.silent.add('write');
  listen(club, 'ndef', { write: 'a', makeReadOnly: true });
  hold('addNdefListener', tag);
  hold('addNdefListener', tag); // once more, while it is written
  expect(await told(club)).toMatchObject([{ id: '04ff' }]);
  const { report } = phone.calls.find(({ name }) => name === 'write')!;
  expect(operations()).toHaveLength(1);
  report();
  expect(await told(club)).toEqual(['ok-readonly']);
  expect(operations()).toEqual([['makeReadOnly']]);

  phone.silent.delete('write');
  phone.answers['write'] = failure('Too long');
  listen(club, 'ndef', { write: 'a', makeReadOnly: true });
  hold('addNdefListener', tag);
  expect(await told(club)).toEqual(['Too long']);
  expect(operations()).toHaveLength(1);
});

test('each app has one listener, and the session lasts for as long as anybody has', () => {
  const names = (): unknown[] => phone.taken().map(([name, type]) => (type ? [name, type] : name));
  listen(club, 'ndef');
  listen(club, 'mime', { mimeType: 'text/x' });
  listen(other, 'tag');
  expect(names()).toEqual([
    ...['invalidateSession', 'beginSession', 'addNdefListener'],
    ...['removeNdefListener', 'invalidateSession', 'beginSession', ['addMimeTypeListener', 'text/x']],
    ...['beginSession', 'addTagDiscoveredListener'],
  ]);
  listen(club, 'mime');
  expect(names()).toEqual([['removeMimeTypeListener', 'text/x'], 'beginSession']);
  club.tell('nfc', 'unListen');
  expect(names()).toEqual([]);
  other.stop();
  expect(names()).toEqual(['removeTagDiscoveredListener', 'invalidateSession']);
  club.tell('nfc', 'unListen');
  expect(names()).toEqual(['invalidateSession']);
});

test('an app that stops does not end what another one hears', async () => {
  for (const app of [club, other]) listen(app, 'ndef');
  club.stop();
  hold('addNdefListener', tag);
  expect(await told(other)).toMatchObject([{ id: '04ff' }]);
  other.stop();
  expect(phone.taken().map(([name]) => name)).toEqual([
    ...['invalidateSession', 'beginSession', 'addNdefListener', 'beginSession'],
    ...['removeNdefListener', 'invalidateSession'],
  ]);
  expect(club.sent).toEqual([]);
});

test('a phone that has no NFC, or has it switched off', async () => {
  phone.answers['enabled'] = failure('NFC_DISABLED');
  expect(await club.ask('nfc', 'isAvailable')).toEqual({ result: false });
  expect(await club.ask('nfc', 'showSettings')).toEqual({ result: true });
  const { nfc } = globalThis as any;
  Object.defineProperty(globalThis, 'nfc', { value: undefined, configurable: true });
  expect(await club.ask('nfc', 'isAvailable')).toEqual({ result: undefined });
  listen(club, 'tag');
  Object.defineProperty(globalThis, 'nfc', { value: nfc, configurable: true });
});
