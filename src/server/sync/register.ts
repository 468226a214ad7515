import { provide } from '../core/services.ts';
import { documentServices } from '../documents/gateway.ts';
import { Sync } from './channel.ts';
import { gateway } from './documents/remote-client.ts';

/** Gives every session its channel, and a phone's documents their way to the cloud. */
provide('sync', (session) => new Sync(session));
documentServices.cloud = ({ sync }) =>
  sync instanceof Sync && sync.isClientProxy() ? gateway(sync.DO) : undefined;
