import { emulations } from '../../shared/bridge/emulation.ts';
import { chance, madeUpSensor } from '../made-up-sensor.ts';

emulations['Compass'] = madeUpSensor('Heading', () => ({
  magneticHeading: chance(360),
  trueHeading: chance(360),
  headingAccuracy: 0,
}));
