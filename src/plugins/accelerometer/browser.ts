import { emulations } from '../../shared/bridge/emulation.ts';
import { chance, madeUpSensor } from '../made-up-sensor.ts';

/** From -1 to 1. */
const force = (): number => Math.round((chance(2) - 1) * 100) / 100;

emulations['Accelerometer'] = madeUpSensor('Acceleration', () => ({ x: force(), y: force(), z: force() }));
