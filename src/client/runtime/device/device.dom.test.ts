import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import type { UiEvent } from '../../../shared/wire/ui-event.ts';
import { Client } from '../namespace.ts';
import { Device } from './device.ts';

const phone =
  'Mozilla/5.0 (Linux; Android 13; Pixel 7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/116.0.0.0 Mobile Safari/537.36';
const desktop =
  'Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0.0.0 Safari/537.36';

let events: UiEvent[];
let commands: UiCommand[];
let posted: unknown[];
let listeners: AbortController;
const theme: Record<string, unknown> = {};

/** The window around the app's frame. */
const outer = (pathname: string): object => ({
  location: { pathname },
  postMessage: (message: unknown) => posted.push(message),
});

function makeDevice(userAgent: string, parent: object = window): Device {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(userAgent);
  vi.spyOn(window, 'parent', 'get').mockReturnValue(parent as typeof window.parent);
  return new Device({
    theme,
    isEditing: () => false,
    life: listeners,
    sendEvents: (list: UiEvent[]) => events.push(...list),
    processRequest: (list: UiCommand[]) => commands.push(...list),
  } as never);
}

function receive(data: unknown, source: unknown): void {
  window.dispatchEvent(new MessageEvent('message', { data, source: source as never }));
}

beforeEach(() => {
  document.body.innerHTML = '<div id="app-ui" style="visibility: hidden"></div>';
  events = [];
  commands = [];
  posted = [];
  Client.id = '123456';
  listeners = new AbortController();
});

afterEach(() => {
  listeners.abort();
  vi.restoreAllMocks();
  delete theme['allowCrossDomainCommands'];
});

const viewport = (...params: unknown[]): UiCommand => ({
  obj: 'device-ui',
  id: 'setViewport',
  cnt: { params },
});

test('in a desktop browser the first viewport reveals the app, and the emulator is the shell', () => {
  const device = makeDevice(desktop);
  device.processRequest(viewport('none', null, 'server', false));
  expect(document.getElementById('app-ui')!.style.visibility).toBe('');
  expect(device.viewportParams).toEqual({ devicetype: 'desktop' });
  expect(device.getProp()).toMatchObject({ _isInsideShell: false, _isMobile: undefined, ua: 'chrome120' });
  expect([...events, ...posted]).toEqual([]);
});

test('a desktop browser whose window changes keeps its screen', () => {
  const device = makeDevice(desktop);
  const { screenWidth, screenHeight } = device.getProp();
  device.processRequest(viewport('none', null, 'server', false));
  device.updateProp();
  const { properties } = events[0]!.content as { properties: object };
  expect(properties).toMatchObject({ screenWidth, screenHeight, deviceOrientation: 'horizontal' });
});

test('a phone answers the first viewport with its own, and its frame is the shell', () => {
  const shell = outer('/launcher.html');
  const device = makeDevice(phone, shell);
  device.processRequest(viewport('tablet', 'horizontal', 'server', false));
  const content = { devicetype: 'smartphone', orientation: 'vertical', origin: '123456', physical: true };
  expect(events).toEqual([{ id: 'onChangeViewport', content }]);

  const request = { obj: 'device-speech', id: 'hasPermission', cbId: 'c1', cnt: {} };
  device.processRequest(request);
  expect(posted).toEqual([request]);

  const watched: unknown[] = [];
  const chat = { id: 'chat', handleRegisteredEvent: (message: unknown) => watched.push(message) };
  Client.eleMap['chat'] = chat;
  device.registerElement(chat as never, ['hasPermissionCB']);
  events = [];
  const answer = { obj: 'device-speech', id: 'hasPermissionCB', content: { result: true }, source: 'shell' };
  const own = { obj: 'device-ui', id: 'setProp', content: { rootApp: true }, client: true, source: 'shell' };
  receive(answer, window); // a page in a frame of the app says it is the shell
  receive({ ...answer, destination: 'rtc' }, shell);
  receive({ ...answer, source: 'other' }, shell);
  expect(events).toEqual([]);
  receive(answer, shell);
  receive(own, shell);
  expect([watched, events, commands]).toEqual([[answer], [answer], [own]]);
  device.processRequest(own);
  expect(device.rootApp).toBe(true);
});

test('the preview page is asked for its device, and told of those of others', () => {
  const device = makeDevice(desktop, outer('/app/client/preview/preview.html'));
  device.processRequest(viewport('none', null, 'server', false));
  device.sendViewport('tablet', 'horizontal', true);
  device.sendViewport('tablet', 'vertical', true);
  device.processRequest(viewport('tablet', 'vertical', '123456', false));
  device.processRequest(viewport('smartphone', 'vertical', '654321', true));
  expect(posted).toEqual(['getSelectedDevice', 'changedevice:smartphone-vertical', 'blockui']);
  expect(events.map(({ id }) => id)).toEqual([
    'onChangeViewport',
    'onSetDeviceProperties',
    'onChangeViewport',
  ]);
});

test('other pages may send commands only where the theme says so', () => {
  makeDevice(desktop);
  const data = { order: 7 };
  receive(data, window);
  theme['allowCrossDomainCommands'] = true;
  receive(data, window);
  theme['allowCrossDomainCommands'] = 'true';
  receive(data, window);
  expect(events).toEqual([{ id: 'onCommand', content: { query: { order: 7, mode: 'client' } } }]);
});
