import { afterEach, expect, test, vi } from 'vitest';
import { BrowserApp } from '../../test/setup/browser-app.ts';
import { emulations } from '../shared/bridge/emulation.ts';
import './barcode-scanner/browser.ts';
import { answering, nothing, record } from './fixed-answers.ts';
import './touchid/browser.ts';

afterEach(() => void vi.unstubAllGlobals());

test('a browser answers for a plugin that does nothing there', async () => {
  emulations['Ble'] = answering({ read: record, stopScan: nothing, disable: null });
  const app = new BrowserApp();
  const [[first], [second]] = [await app.answers('ble', 'read'), await app.answers('ble', 'read')] as any;
  expect(first).toEqual({ result: {} });
  expect(second.result).not.toBe(first.result);
  expect(await app.answers('ble', 'stopScan')).toEqual([{ result: undefined }]);
  expect(await app.answers('ble', 'disable')).toEqual([]);
  expect(await app.answers('ble', 'write')).toEqual([{ error: 'Method not found' }]);
});

test('a browser keeps passwords while its page is there', async () => {
  const app = new BrowserApp();
  const ask = async (command: string, key: string, password?: string): Promise<unknown> =>
    ((await app.answers('touchid', command, { key, password })) as [{ result?: unknown }])[0].result;
  expect(await ask('verify', 'constructor')).toBeUndefined();
  expect(await ask('save', 'constructor', 'secret')).toBeUndefined();
  expect(await ask('verify', 'constructor')).toBe('secret');
  expect([await ask('delete', 'constructor'), await ask('has', 'constructor')]).toEqual([true, false]);
  await ask('save', 'mail', '');
  expect([await ask('has', 'mail'), await ask('delete', 'mail')]).toEqual([false, false]);
});

test.each([
  ['0', { result: '0' }],
  ['', { error: 'No barcode' }],
  [null, { error: 'No barcode' }],
])('a code that somebody types as %j', async (typed, answer) => {
  vi.stubGlobal('prompt', () => typed);
  expect(await new BrowserApp().answers('barcodeScanner', 'scan')).toEqual([answer]);
});
