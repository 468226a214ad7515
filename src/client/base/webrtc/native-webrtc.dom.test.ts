/*
 * Checks which devices leave the call to the shell, and what then passes between widget and shell.
 * An iframe with its own postMessage plays the shell and records what it is sent. Its answers come
 * back as message events on the window, each with a source chosen by the test.
 */
import { expect, test } from 'vitest';
import { FakeServer, nodeOf } from '../../../../test/setup/client.ts';
import { needsShell } from './native-webrtc.ts';
import './webrtc.ts';

// On ios the system's version decides, whatever the browser; elsewhere a Safari below 11 is
// needed. 'not available' parses to NaN, and NaN < 11 is false, so it counts as new.
test.each([
  ['ios', '10.3', 'Chrome', 120, true],
  ['ios', '11.0', 'Safari', 10, false],
  ['ios', 'not available', 'Safari', 10, false],
  ['macos', '10.12', 'Safari', 10, true],
  ['macos', '10.12', 'Safari', 'not available', false],
  ['android', '8', 'Chrome', 60, false],
])('on %s %s with %s %s the shell calls: %s', (system, version, browserName, browserVersion, expected) => {
  const device = { operatingSystem: system, operatingSystemVersion: version, browserName, browserVersion };
  expect(needsShell(device)).toBe(expected);
});

test('an old phone hands the call to its shell, and believes nobody else', () => {
  const server = new FakeServer();
  const posted: [string, unknown][] = [];
  const shell = Object.assign(document.createElement('iframe'), {
    postMessage: ({ id, cnt }: { id: string; cnt: unknown }) => void posted.push([id, cnt]),
  });
  const old = { operatingSystem: 'ios', operatingSystemVersion: '10.3', shell, hasNativeShell: () => true };
  Object.assign(server.frame.device, old);
  const events = ['onStartCall', 'onError'];
  const definition = { autoRespond: true, peerId: 'p', sendVideo: false, localVideo: { width: '20%' } };
  server.open({ id: 'call', class: 'WebRTC', ...definition, events: [...events] });
  // The order is that of the widget's property table, not of the definition: localVideo stands
  // last there, yet its updateDOM comes first.
  expect(posted.map(([id]) => id)).toEqual([
    ...['init', 'updateDOM', 'set', 'set', 'set'],
    ...['attachEvents', 'updateDOM'],
  ]);
  expect(posted.slice(2, 6).map(([, cnt]) => cnt)).toEqual([
    { video: false },
    { remoteId: 'p' },
    { autoRespond: true },
    events,
  ]);
  expect([...nodeOf('call').children].map(({ tagName }) => tagName)).toEqual(['DIV', 'DIV']);

  const answer = (source: unknown, id: string, content?: unknown): void => {
    const data = { destination: 'rtc', source: 'shell', obj: 'device-webrtc', id, content };
    window.dispatchEvent(Object.assign(new Event('message'), { data, source }));
  };
  answer(window, 'onPeerOpenCB', 'forged');
  answer(shell, 'onPeerOpenCB', 'own');
  answer(shell, 'onStartCallCB');
  answer(shell, 'onEndCallCB');
  answer(shell, 'onPeerErrorCB', { type: 'network' });
  answer(shell, 'constructor');
  // The forged id came from the wrong source, onEndCall is not listened to, and 'constructor' is
  // no own key of the answers, so three of the six messages leave no trace.
  expect(server.events().map(({ id, content }) => [id, content])).toEqual([
    ['chgProp', { name: 'peerId', value: 'own', clid: '123456' }],
    ['onStartCall', {}],
    ['onError', 'network'],
  ]);
});
