import { bridges, type Command, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';

/** Bluetooth devices near the phone. What apps and the phone tell each other passes as it is. */

interface Parameters {
  /** The plugin's own record: the device, its service, a value. */
  params?: object;
}

const single =
  (operation: string): Command =>
  ({ params }: Parameters) =>
    new Promise((resolve, reject) => phone.bluetooth.run(operation, params, resolve, reject));

/** An operation that can't fail, and takes no function for that. */
const certain =
  (operation: string): Command =>
  () =>
    new Promise((resolve) => phone.bluetooth.run(operation, undefined, resolve));

/** The first report is the answer, and all are events. A failure is one more answer. */
const continuing =
  (operation: string, event: string, canFail = true): Command =>
  ({ params }: Parameters, request) => {
    let isAnswered = false;
    const report = (result: unknown): void => {
      if (!isAnswered) request.answer({ result });
      isAnswered = true;
      request.sendEvent(event, result);
    };
    const fail = (error: unknown): void => request.answer({ error });
    phone.bluetooth.run(operation, params, report, canFail ? fail : undefined);
  };

/** Nobody waits for these, but a failure is worth telling. */
const failureOnly =
  (operation: string): Command =>
  (_, request) =>
    phone.bluetooth.run(
      operation,
      undefined,
      () => {},
      (error) => request.answer({ error }),
    );

const commands = {
  initialize: continuing('initialize', 'Change', false),
  enable: failureOnly('enable'),
  disable: failureOnly('disable'),
  getAdapterInfo: single('getAdapterInfo'),
  isInitialized: certain('isInitialized'),
  isEnabled: certain('isEnabled'),
  hasPermission: certain('hasPermission'),
  requestPermission: single('requestPermission'),
  isLocationEnabled: single('isLocationEnabled'),
  requestLocation: single('requestLocation'),
  startScan: continuing('startScan', 'Scan'),
  stopScan: single('stopScan'),
  retrieveConnected: single('retrieveConnected'),
  isScanning: certain('isScanning'),
  connect: continuing('connect', 'Connect'),
  reconnect: continuing('reconnect', 'Connect'),
  disconnect: single('disconnect'),
  close: single('close'),
  rssi: single('rssi'),
  mtu: single('mtu'),
  requestConnectionPriority: single('requestConnectionPriority'),
  wasConnected: single('wasConnected'),
  isConnected: single('isConnected'),
  bond: continuing('bond', 'Bond'),
  unbond: single('unbond'),
  isBonded: single('isBonded'),
  discover: single('discover'),
  services: single('services'),
  characteristics: single('characteristics'),
  descriptors: single('descriptors'),
  isDiscovered: single('isDiscovered'),
  read: single('read'),
  subscribe: continuing('subscribe', 'Subscribe'),
  unsubscribe: single('unsubscribe'),
  write: single('write'),
  readDescriptor: single('readDescriptor'),
  writeDescriptor: single('writeDescriptor'),
} satisfies Commands<'ble'>;
bridges['Ble'] = { commands };
