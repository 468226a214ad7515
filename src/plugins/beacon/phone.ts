import { bridges, type Command, type Commands, type PhoneRequest } from '../../shared/bridge/phone.ts';
import type { CommandName } from '../../shared/bridge/plugins.ts';
import { phone } from '../../web/phone/host.ts';
import type { BeaconReport, Region } from '../../web/phone/services.ts';
import { succeeds } from '../outcome.ts';
import { ownerOf, regionKey, type Kind, type Watch } from './watches.ts';

/** Bluetooth beacons around the phone, and the phone as one of them. */

type RegionRecord = Region & { major?: number; minor?: number };

const watches: Watch[] = [];

const operations = {
  monitoring: { start: 'startMonitoringForRegion', stop: 'stopMonitoringForRegion' },
  ranging: { start: 'startRangingBeaconsInRegion', stop: 'stopRangingBeaconsInRegion' },
} as const;

/** Nobody waits for the outcome. */
function run(operation: CommandName<'beacon'>, ...region: Region[]): void {
  phone.beacons[operation](...region).catch((error: unknown) =>
    console.error(`${operation} has failed:`, error),
  );
}

/** Commands without a region do nothing, and one that the phone can't take is told to nobody else. */
const withRegion =
  (act: (region: Region, request: PhoneRequest) => void): Command =>
  ({ beacon }: { beacon?: RegionRecord }, request) => {
    if (!beacon) return;
    const { identifier, uuid, major, minor } = beacon;
    let region: Region;
    try {
      region = phone.beacons.region(identifier, uuid, major, minor);
    } catch (error) {
      return console.error(`There is no region ${identifier}:`, error);
    }
    act(region, request);
  };

const start = (kind: Kind): Command =>
  withRegion((region, request) => {
    const name = kind + regionKey(region);
    request.release(name);
    run(operations[kind].start, region);
    const watch: Watch = { request, region, kind };
    watches.push(watch);
    request.hold(name, () => {
      watches.splice(watches.indexOf(watch), 1);
      // The phone knows the region once, for all who watch it.
      if (!ownerOf(watches, region, kind)) run(operations[kind].stop, region);
    });
  });
const stop = (kind: Kind): Command =>
  withRegion((region, request) => request.release(kind + regionKey(region)));

const reporting =
  (event: BeaconReport, kind: Kind = 'monitoring') =>
  (report: { region: Region }): void =>
    ownerOf(watches, report.region, kind)?.request.sendEvent(event, report);

const commands = {
  isAdvertisingAvailable: () => phone.beacons.isAdvertisingAvailable(),
  isAdvertising: () => phone.beacons.isAdvertising(),
  isBluetoothEnabled: () => phone.beacons.isBluetoothEnabled(),
  isRangingAvailable: () => phone.beacons.isRangingAvailable(),
  getAuthorizationStatus: () => phone.beacons.getAuthorizationStatus(),
  getMonitoredRegions: () => phone.beacons.getMonitoredRegions(),
  getRangedRegions: () => phone.beacons.getRangedRegions(),
  startAdvertising: withRegion((region) => run('startAdvertising', region)),
  stopAdvertising: () => run('stopAdvertising'),
  enableBluetooth: () => void succeeds(phone.beacons.enableBluetooth()),
  disableBluetooth: () => void succeeds(phone.beacons.disableBluetooth()),
  requestWhenInUseAuthorization: () => void succeeds(phone.beacons.requestWhenInUseAuthorization()),
  requestAlwaysAuthorization: () => void succeeds(phone.beacons.requestAlwaysAuthorization()),
  startMonitoringForRegion: start('monitoring'),
  stopMonitoringForRegion: stop('monitoring'),
  startRangingBeaconsInRegion: start('ranging'),
  stopRangingBeaconsInRegion: stop('ranging'),
  requestStateForRegion: withRegion((region) => run('requestStateForRegion', region)),
} satisfies Commands<'beacon'>;

bridges['Beacon'] = {
  commands,
  start: () =>
    phone.beacons.listen({
      StartMonitor: reporting('StartMonitor'),
      Error: reporting('Error'),
      RegionState: reporting('RegionState'),
      BeaconRange: reporting('BeaconRange', 'ranging'),
      EnterRegion: reporting('EnterRegion'),
      ExitRegion: reporting('ExitRegion'),
    }),
};
