import { bridges, type Commands, type PhoneRequest } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';

/**
 * Where the phone is, also while the apps are not on its screen. One service of the phone works for all apps, and stops
 * with the last of them.
 */

const DEFAULT = {
  desiredAccuracy: 100,
  stationaryRadius: 20,
  distanceFilter: 30,
  debug: false,
  stopOnTerminate: false,
};
const finishDelay = 20_000;
const defaultLimit = 100;

/** How each app has started to listen, in their order. */
const listeners = new Set<PhoneRequest>();
let isConfigured = false;
let finishTimer: number | undefined;

function configure(options: object): void {
  phone.backgroundPosition.configure(options, report, report);
  isConfigured = true;
}

/** A location or a failure. One that comes when nobody listens is from an earlier run of the launcher. */
function report(content: unknown): void {
  clearTimeout(finishTimer);
  finishTimer = window.setTimeout(() => phone.backgroundPosition.finish(), finishDelay);
  if (!listeners.size) phone.backgroundPosition.stop();
  // An app may stop on hearing it, or another may start.
  for (const listener of [...listeners]) {
    if (listeners.has(listener)) listener.sendEvent('Location', content);
  }
}

const warn = (error: unknown): void => console.warn('A location was not deleted:', error);

const commands = {
  start(_, request) {
    if ([...listeners].some(({ app }) => app === request.app)) return;
    if (!listeners.size) {
      if (!isConfigured) configure(DEFAULT);
      phone.backgroundPosition.start();
    }
    listeners.add(request);
    request.hold('start', () => {
      listeners.delete(request);
      if (!listeners.size) phone.backgroundPosition.stop();
    });
  },
  stop: (_, request) => request.release('start'),
  configure: ({ options }) => configure(options ?? DEFAULT),
  isLocationEnabled: () => phone.backgroundPosition.isLocationEnabled(),
  showAppSettings() {
    phone.backgroundPosition.showAppSettings();
  },
  showLocationSettings() {
    phone.backgroundPosition.showLocationSettings();
  },
  getLocations: () => phone.backgroundPosition.getLocations(),
  getValidLocations: () => phone.backgroundPosition.getValidLocations(),
  deleteLocation({ locationId }) {
    phone.backgroundPosition.deleteLocation(locationId).catch(warn);
  },
  deleteAllLocations() {
    phone.backgroundPosition.deleteAllLocations().catch(warn);
  },
  getLogEntries: ({ limit }) => phone.backgroundPosition.getLogEntries(limit || defaultLimit),
} satisfies Commands<'backgroundLocation'>;
bridges['BackgroundLocation'] = { commands };
