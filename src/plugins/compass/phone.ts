import { bridges, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';
import { sensorCommands } from '../motion-sensor.ts';

/** The compass is there but has failed; all else means that the phone has none. */
const internalError = 0;

const { read, watch, clearWatch } = sensorCommands(
  () => phone.compass,
  'Heading',
  ({ code }) => (code === internalError ? 'internal error' : 'compass not supported'),
);
const commands = { getCurrentHeading: read, watchHeading: watch, clearWatch } satisfies Commands<'compass'>;
bridges['Compass'] = { commands };
