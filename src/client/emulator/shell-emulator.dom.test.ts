import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { emulations, type Emulator, type EmulatorRequest } from '../../shared/bridge/emulation.ts';
import type { ShellMessage } from '../../shared/bridge/message.ts';
import { Client } from '../runtime/namespace.ts';
import { ShellEmulator } from './shell-emulator.ts';

class Keyboard {
  readonly shellEmulator: Emulator;
  constructor(emulator: Emulator) {
    this.shellEmulator = emulator;
  }
  paste(request: EmulatorRequest): void {
    request.setResult(this.shellEmulator.isNotSlave ? 'pasted' : 'silent');
  }
  show(request: EmulatorRequest): void {
    request.result = request.params;
    this.shellEmulator.sendEvent(request, 'Show');
  }
  cookies(request: EmulatorRequest): void {
    request.setResult(undefined, { client: true, id: 'startWithCookies', cnt: { a: 1 } });
  }
}

let messages: ShellMessage[];
let emulator: ShellEmulator;

/** Keeps the plugins' scripts from loading; the tests say when they have. */
const scripts: HTMLScriptElement[] = [];

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(document.body, 'append').mockImplementation((script) => void scripts.push(script as never));
  messages = [];
  emulator = new ShellEmulator({ onMessage: (message) => void messages.push(message) });
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  scripts.length = 0;
  delete emulations['Keyboard'];
  delete Client.clientType;
});

const keyboard = (id: string, more: object = {}): void =>
  emulator.postMessage({ obj: 'device-keyboard', id, ...more }, '*');

test('a plugin is loaded once, and all that has asked for it meanwhile gets its answer', () => {
  keyboard('paste', { cbId: 'c1' });
  keyboard('show', { cnt: { height: 9 } });
  expect(scripts.map((script) => script.getAttribute('src'))).toEqual([
    'objects/base/shellEmulator/plugins/keyboard.js',
  ]);
  expect(messages).toEqual([]);
  emulations['Keyboard'] = Keyboard;
  scripts[0]!.dispatchEvent(new Event('load'));
  keyboard('cookies');
  Client.clientType = 'guest';
  keyboard('paste');
  keyboard('constructor', { cbId: 'c2' });
  expect(scripts).toHaveLength(1);
  expect(messages).toEqual([
    { obj: 'device-keyboard', id: 'pasteCB', content: { result: 'pasted', cbId: 'c1' } },
    { obj: 'device-keyboard', id: 'onShow', content: { height: 9 } },
    { id: 'startWithCookies', client: true, cnt: { a: 1 } },
    { obj: 'device-keyboard', id: 'pasteCB', content: { result: 'silent' } },
    { obj: 'device-keyboard', id: 'constructorCB', content: { error: 'Method not found', cbId: 'c2' } },
  ]);
});

test('plugins that are not there say so, and may come later', () => {
  emulator.postMessage({ obj: 'device-device', id: 'lockOrientation', cnt: 'portrait' }, '*');
  emulator.postMessage({ viewmsg: 'appStarted', params: {} }, '*');
  keyboard('paste');
  scripts[0]!.dispatchEvent(new Event('error'));
  expect(messages.map(({ id, content }) => [id, content])).toEqual([
    ['lockOrientationCB', { error: 'Plugin not found' }],
    ['pasteCB', { error: 'Plugin not available' }],
  ]);
  keyboard('paste');
  expect(scripts).toHaveLength(2);
});

test.each([
  [200, false, []],
  [800, false, ['onPause', 'onResume']],
  [800, true, []],
])('%i ms without focus, which is in a frame of the app: %s', (away, isInFrame, ids) => {
  vi.spyOn(document, 'hasFocus').mockReturnValue(isInFrame);
  window.onblur?.(new FocusEvent('blur') as never);
  vi.advanceTimersByTime(away);
  window.onfocus?.(new FocusEvent('focus') as never);
  vi.advanceTimersByTime(1000);
  expect(messages.map(({ id }) => id)).toEqual(ids);
});
