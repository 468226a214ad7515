import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { lendLauncher, PhoneApp } from '../../../test/setup/phone-app.ts';
import { bridges, launcher } from '../../shared/bridge/phone.ts';
import { lend } from '../../web/phone/host.ts';
import './phone.ts';
import { region } from './region.ts';

const device = bridges['Device']!;
const club = new PhoneApp();
let type = 'wifi';
let tellBattery: (status: { level: number; isPlugged: boolean }) => void;
const awake: boolean[] = [];

lend({
  device: {
    read: () => ({ uuid: 'u1', model: 'm', platform: 'Android', version: '14' }),
    name: async () => 'Anna',
  },
  network: { type: () => type },
  battery: { watch: (report) => void (tellBattery = report) },
  sleep: { prevent: () => void awake.push(true), allow: () => void awake.push(false) },
});
lendLauncher(club);
await device.start!();

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  club.sent.length = 0;
});
const told = () => club.sent.splice(0).map(({ content }) => content);
const network = (event: 'offline' | 'online', now: string) => {
  type = now;
  document.dispatchEvent(new Event(event));
};

test('an app learns what it runs on', () => {
  tellBattery({ level: 80, isPlugged: false });
  told();
  club.root = true;
  device.startApp!(club);
  const [properties, rootApp] = told();
  expect(properties).toMatchObject({
    uuid: 'u1',
    name: 'Anna',
    networkState: 'wifi',
    batteryLevel: 80,
    launcherID: 'id',
  });
  expect(properties).not.toHaveProperty('autk');
  expect(rootApp).toEqual({ rootApp: true });
});

test('of the network only lasting changes are told, and the launcher knows them at once', () => {
  const offline = vi.spyOn(launcher, 'setOffline');
  network('offline', 'none');
  expect(offline).toHaveBeenLastCalledWith(true);
  vi.advanceTimersByTime(200);
  network('online', 'wifi');
  vi.advanceTimersByTime(300);
  expect(told()).toEqual([{ networkState: 'wifi' }]);

  network('offline', 'none');
  vi.advanceTimersByTime(300);
  expect(told()).toEqual([{ networkState: 'none' }]);
  network('online', 'none'); // it takes a while to know which network it is
  vi.advanceTimersByTime(2000);
  type = '4g';
  vi.advanceTimersByTime(300);
  expect(told()).toEqual([{ networkState: '4g' }]);

  network('online', 'none');
  vi.advanceTimersByTime(60_000);
  expect(told()).toEqual([]);
  expect(offline).toHaveBeenLastCalledWith(false);
});

test('an app that keeps the phone awake lets it sleep when it stops', () => {
  club.tell('device', 'keepAwake', true);
  club.tell('device', 'lockOrientation', 'portrait');
  club.stop();
  expect(awake).toEqual([true, false]);
  expect(club.sent).toEqual([]);
});

test.each([
  ['it-IT', 'lunedì', 'gennaio', ',', '.'],
  ['en-US', 'Sunday', 'January', '.', ','],
])('regional settings of %s', (locale, first, january, decimal, grouping) => {
  const found = region(locale, new Date(2023, 0, 10));
  expect(found).toMatchObject({
    firstDayOfWeek: first,
    numberPattern: { decimal, grouping },
    isDayLightSavingTime: false,
  });
  expect([(found['monthNames'] as string[])[0], (found['dayNames'] as string[]).length]).toEqual([
    january,
    7,
  ]);
});
