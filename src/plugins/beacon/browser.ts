import { emulations, type EmulatorRequest } from '../../shared/bridge/emulation.ts';
import { answering, list, text, yes, type Answers } from '../fixed-answers.ts';

const Answering = answering({
  getAuthorizationStatus: text,
  isAdvertisingAvailable: yes,
  isAdvertising: yes,
  isBluetoothEnabled: yes,
  getMonitoredRegions: list,
  isRangingAvailable: yes,
  getRangedRegions: list,
  requestWhenInUseAuthorization: null,
  requestAlwaysAuthorization: null,
  startAdvertising: null,
  stopAdvertising: null,
  enableBluetooth: null,
  disableBluetooth: null,
  startMonitoringForRegion: null,
  stopMonitoringForRegion: null,
  requestStateForRegion: null,
  startRangingBeaconsInRegion: null,
  stopRangingBeaconsInRegion: null,
} satisfies Answers<'beacon'>);

/** Only a region's state comes by itself, and at once. */
class Beacon extends Answering {
  requestStateForRegion(request: EmulatorRequest): void {
    request.result = {};
    this.shellEmulator.sendEvent(request, 'RegionState');
  }
}
emulations['Beacon'] = Beacon;
