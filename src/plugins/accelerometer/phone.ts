import { bridges, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';
import { sensorCommands } from '../motion-sensor.ts';

const { read, watch, clearWatch } = sensorCommands(
  () => phone.accelerometer,
  'Acceleration',
  () => 'error',
);
const commands = {
  getCurrentAcceleration: read,
  watchAcceleration: watch,
  clearWatch,
} satisfies Commands<'accelerometer'>;
bridges['Accelerometer'] = { commands };
