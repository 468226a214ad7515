import { provide } from '../core/services.ts';
import { Device } from './device.ts';

/** Gives every session its device object. */
provide('device', (session) => new Device(session));
