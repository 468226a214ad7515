import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { lendLauncher, PhoneApp } from '../../../test/setup/phone-app.ts';
import { bridges } from '../../shared/bridge/phone.ts';
import { lend } from '../../web/phone/host.ts';
import './phone.ts';

const club = new PhoneApp();
const calls: unknown[] = [];
let show: (height: number) => void;
let hide: () => void;

function start(platform: string): void {
  lendLauncher(club);
  lend({
    device: { read: () => ({ platform, uuid: '', model: '', version: '' }), name: async () => '' },
    keyboard: {
      hide: () => void calls.push('hide'),
      hideAccessoryBar() {},
      disableScroll: (disable) => void calls.push(disable),
      watch: (...listeners) => void ([show, hide] = listeners),
    },
  });
  void bridges['Keyboard']!.start!();
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  club.sent.length = 0;
});

const told = () => club.sent.map(({ client, content }) => client && content);

test('an iPhone that moves on to another field does not tell of a keyboard that hides', () => {
  start('iOS');
  show(300);
  hide();
  vi.advanceTimersByTime(30);
  show(260);
  vi.advanceTimersByTime(100);
  hide();
  expect(told()).toEqual([300, 260].map((keyboardHeight) => ({ keyboard: true, keyboardHeight })));
  vi.advanceTimersByTime(50);
  expect(told().at(-1)).toEqual({ keyboard: false });
});

test('other phones tell of it at once, and an app that stops leaves no keyboard behind', () => {
  start('Android');
  hide();
  expect(told()).toEqual([{ keyboard: false }]);
  club.stop();
  expect(calls).toEqual(['hide', false]);
});
