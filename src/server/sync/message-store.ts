import { getClassByName } from '../core/namespace.ts';
import type { Session } from '../core/session/session.ts';
import type { Database } from '../database/database.ts';

/** A database for stored messages: one that is given, or a new one of the class with that name. */
export function storeFor(app: Session, store: Database | string | undefined): Database | undefined {
  if (typeof store !== 'string') return store;
  const Store = getClassByName(store) as (new (app: Session) => Database) | undefined;
  if (!Store) throw new Error(`There is no database class ${store}`);
  return new Store(app);
}
