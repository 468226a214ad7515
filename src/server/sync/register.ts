import { provide } from '../core/services.ts';
import { documentServices } from '../documents/gateway.ts';
import { gateway } from './documents/remote-client.ts';
import { Sync } from './sync.ts';

/** Gives every session its channel, a phone's documents their way to the cloud, and saves whoever hears of them. */
provide('sync', (session) => new Sync(session));
documentServices.cloud = ({ sync }) =>
  sync instanceof Sync && sync.isClientProxy() ? gateway(sync.DO) : undefined;
documentServices.recorder = ({ sync }) => (sync instanceof Sync ? sync.DO.recorder : undefined);
