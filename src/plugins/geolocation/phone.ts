import { bridges, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';
import { follow } from '../follow.ts';
import { recordOf, type PositionRecord } from './position.ts';

/** Where the phone is. What is zero or not known is left out. */
const shortRecord = (position: GeolocationPosition): PositionRecord =>
  Object.fromEntries(Object.entries(recordOf(position)).filter(([, value]) => value));

const commands = {
  getCurrentPosition: ({ options }) =>
    phone.position.read(options).then(shortRecord, ({ message }: GeolocationPositionError) => {
      throw new Error(message);
    }),
  watchPosition: ({ options }, request) =>
    follow(request, 'Position', (tell) =>
      phone.position.watch(
        options,
        (position) => tell(shortRecord(position)),
        ({ message }) => tell({ error: message }),
      ),
    ),
  clearWatch: (_, request) => request.release('watch'),
} satisfies Commands<'geolocation'>;
bridges['Geolocation'] = { commands };
