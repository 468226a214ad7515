import type { PhoneRequest } from '../../shared/bridge/phone.ts';
import type { Region } from '../../web/phone/services.ts';

/** Who watches which region. There is one list for all apps, in the order in which they began. */

/** Whether the phone enters or leaves the region; which of its beacons are in reach. */
export type Kind = 'monitoring' | 'ranging';

export interface Watch {
  readonly request: Pick<PhoneRequest, 'app' | 'sendEvent'>;
  readonly region: Region;
  readonly kind: Kind;
}

/** Beacons of one region may differ in their further numbers. Phones report ids in capitals or not, as they like. */
export const regionKey = ({ uuid, identifier }: Region): string =>
  JSON.stringify([String(uuid).toLowerCase(), identifier]);

/** The first who watches the region in this way: reports go to one app alone. */
export const ownerOf = (watches: readonly Watch[], region: Region, kind: Kind): Watch | undefined =>
  watches.find((watch) => watch.kind === kind && regionKey(watch.region) === regionKey(region));
