import { afterEach, expect, test, vi } from 'vitest';
import { BrowserApp } from '../../../test/setup/browser-app.ts';
import { PhoneApp } from '../../../test/setup/phone-app.ts';
import { failure, PluginRecorder } from '../../../test/setup/plugin-recorder.ts';
import { bridges } from '../../shared/bridge/phone.ts';
import './browser.ts';
import './phone.ts';

const phone = new PluginRecorder('cordova.plugins.locationManager');
const delegate: Record<string, (report: object) => void> = {};
Object.assign((globalThis as any).cordova.plugins.locationManager, {
  Delegate: function () {
    return delegate;
  },
  BeaconRegion: class {
    constructor(identifier: string, uuid: string, major?: number, minor?: number) {
      if (!uuid) throw new TypeError('undefined is not a valid UUID');
      Object.assign(this, { identifier, uuid, major, minor });
    }
  },
});
void bridges['Beacon']!.start!();
phone.taken();

const [club, other] = [new PhoneApp(), new PhoneApp('Other')];
afterEach(() => {
  for (const app of [club, other]) app.stop();
  for (const made of [phone.calls, club.sent, other.sent]) made.length = 0;
});

const hut = { identifier: 'hut', uuid: 'u1', major: 1, minor: 2 };
const pass = { identifier: 'pass', uuid: 'u1' };
const asked = (): string[] =>
  phone.taken().map(([name, region]) => {
    const { identifier, major } = region as typeof hut;
    return `${name as string} ${identifier} ${major ?? ''}`.trim();
  });
const told = (app: PhoneApp): string[] => app.sent.splice(0).map(({ id }) => id);

test('reports go to the first app that watches the region in this way', () => {
  for (const app of [club, other]) app.tell('beacon', 'startMonitoringForRegion', { beacon: hut });
  other.tell('beacon', 'startRangingBeaconsInRegion', { beacon: hut });
  const report = (): void => {
    for (const name of Object.keys(delegate)) delegate[name]!({ region: { ...hut, uuid: 'U1', major: 9 } });
    delegate['didEnterRegion']!({ region: pass });
  };
  report();
  const monitored = ['onStartMonitor', 'onError', 'onRegionState', 'onEnterRegion', 'onExitRegion'];
  expect([told(club), told(other)]).toEqual([monitored, ['onBeaconRange']]);
  phone.taken();
  club.stop();
  expect(asked()).toEqual([]); // the other one still watches it
  report();
  expect([told(club), told(other).sort()]).toEqual([[], [...monitored, 'onBeaconRange'].sort()]);
  other.stop();
  expect(asked()).toEqual(['stopRangingBeaconsInRegion hut 1', 'stopMonitoringForRegion hut 1']);
});

test('an app watches a region once in each way', () => {
  const tell = (command: string, beacon?: object): void => club.tell('beacon', command, { beacon });
  tell('startMonitoringForRegion', hut);
  tell('startMonitoringForRegion', { ...hut, major: 2 });
  tell('stopRangingBeaconsInRegion', hut);
  tell('stopMonitoringForRegion', pass);
  tell('stopMonitoringForRegion');
  tell('stopMonitoringForRegion', hut);
  expect(asked()).toEqual([
    'startMonitoringForRegion hut 1',
    'stopMonitoringForRegion hut 1',
    'startMonitoringForRegion hut 2',
    'stopMonitoringForRegion hut 2',
  ]);
  expect(club.sent).toEqual([]);
});

test('questions are answered, and the rest only fails on the console', async () => {
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(await club.ask('beacon', 'isAdvertising')).toEqual({ result: 'isAdvertising' });
  phone.answers = { isAdvertising: failure('off'), startAdvertising: failure('off') };
  expect(await club.ask('beacon', 'isAdvertising')).toEqual({ error: 'off' });
  club.tell('beacon', 'startAdvertising', { beacon: hut });
  club.tell('beacon', 'startMonitoringForRegion', { beacon: { identifier: 'hut' } });
  await vi.waitUntil(() => complaint.mock.calls.length === 2);
  expect(club.sent).toHaveLength(2);
  complaint.mockRestore();
});

test("in a browser a region's state comes at once", async () => {
  const app = new BrowserApp();
  expect(await app.answers('beacon', 'isBluetoothEnabled')).toEqual([{ result: true }]);
  app.tell('beacon', 'requestStateForRegion');
  expect(app.events()).toEqual([['onRegionState', {}]]);
});
