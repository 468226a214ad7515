import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { lendLauncher, PhoneApp } from '../../../test/setup/phone-app.ts';
import { bridges, launcher } from '../../shared/bridge/phone.ts';
import { lend } from '../../web/phone/host.ts';
import type { AppState, PushListeners } from '../../web/phone/common-services.ts';
import './phone.ts';

const [club, other] = [new PhoneApp(), new PhoneApp('Other')];
const calls: unknown[][] = [];
const listeners: Record<string, (notification: object, state: AppState) => void> = {};
let pushes: PushListeners;
let platform = 'Android';
let isAllowed = true;

beforeEach(() => {
  lendLauncher(club, other);
  Object.assign(launcher.config, { pushSenderID: '77' });
  lend({
    device: { read: () => ({ platform, uuid: '', model: '', version: '' }), name: async () => '' },
    notifications: {
      hasPermission: async () => isAllowed,
      run: (...command) => void calls.push(command),
      on: (event, listener) => void (listeners[event] = listener),
    },
    push: {
      register(senderId, heard) {
        calls.push(['register', senderId]);
        pushes = heard;
        return {
          finish: (id) => void calls.push(['finish', id]),
          setBadge: (count) => void calls.push(['badge', count]),
          getBadge: async () => 3,
        };
      },
    },
  });
});
afterEach(() => {
  vi.useRealTimers();
  for (const { sent } of [club, other]) sent.length = 0;
  calls.length = 0;
});

test('what apps schedule goes to the phone, and a tap on it to all apps', async () => {
  await bridges['Notification']!.start!();
  club.tell('notification', 'schedule', { notification: { id: 1 } });
  club.tell('notification', 'cancelAll', {});
  expect(calls).toEqual([
    ['schedule', { id: 1 }],
    ['cancelAll', undefined],
  ]);
  listeners['click']!({ id: 1 }, 'background');
  for (const { sent } of [club, other]) {
    expect(sent).toMatchObject([{ id: 'onClick', content: { id: 1, state: 'background' } }]);
  }
  expect(await club.ask('notification', 'push', {})).toEqual({ error: 'Method not found' });
});

test('a phone that is registered gets pushes for the app that has asked, and a badge', async () => {
  club.tell('notification', 'setBadge', { count: 2 });
  expect(await club.ask('notification', 'getBadge')).toEqual({ error: 'push notification not registered' });
  expect(calls).toEqual([]);

  const token = club.ask('notification', 'register', {});
  pushes.onRegistration('abc');
  expect(await token).toEqual({ result: 'gcm-abc' });
  platform = 'iOS';
  const again = club.ask('notification', 'register', { senderID: 5 });
  pushes.onRegistration('abc');
  expect(await again).toEqual({ result: 'apn-abc' });
  const failing = other.ask('notification', 'register', {});
  pushes.onError({});
  expect(await failing).toEqual({ error: 'error' });
  expect(calls.splice(0)).toEqual([
    ['register', '77'],
    ['register', '5'],
    ['register', '77'],
  ]);

  vi.useFakeTimers();
  other.sent.length = 0;
  pushes.onPush({ message: 'Ciao', additionalData: { notId: 7 } });
  pushes.onPush({ message: 'Ciao', additionalData: {} });
  expect(other.sent.map(({ id }) => id)).toEqual(['onClick', 'onClick']);
  vi.advanceTimersByTime(19_999);
  expect(calls).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(calls).toEqual([['finish', 7]]);
  vi.useRealTimers();
  expect(await club.ask('notification', 'getBadge')).toEqual({ result: 3 });
});

test('an app does not wait for ever for a phone whose owner refuses notifications', async () => {
  vi.useFakeTimers();
  isAllowed = false;
  const answer = club.ask('notification', 'register', {});
  await vi.advanceTimersByTimeAsync(100);
  document.dispatchEvent(new Event('pause')); // the phone asks its owner
  await vi.advanceTimersByTimeAsync(60_000);
  expect(club.sent).toEqual([]);
  document.dispatchEvent(new Event('resume'));
  await vi.advanceTimersByTimeAsync(2000);
  expect(await answer).toEqual({ error: 'permission denied' });

  isAllowed = true;
  const late = club.ask('notification', 'register', {});
  await vi.advanceTimersByTimeAsync(9999);
  pushes.onRegistration('abc');
  expect(await late).toEqual({ result: 'apn-abc' });
});
