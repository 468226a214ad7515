import { provide } from '../core/services.ts';
import '../sync/register.ts';
import { SyncVessany } from './service.ts';

/** Gives every session the older synchronization. Saved documents come to it once it has its server's address. */
provide('oldSync', (session) => new SyncVessany(session));
