import { beforeAll } from 'vitest';
import '../../src/app/register.ts';
import { CVDB } from '../../src/app/documents/registry.ts';
import { clubDatabase } from '../../src/app/schema/db-corvalle.ts';
import { Session } from '../../src/server/core/session/session.ts';
import type { Database } from '../../src/server/database/database.ts';
import { Postgres } from '../../src/server/database/drivers/postgres/postgres.ts';
import '../../src/server/database/drivers/postgres/schema.ts';
import type { DatabaseSession } from '../../src/server/database/model/session.ts';
import '../../src/server/documents/register.ts';
import { useDatabase } from '../setup/database.ts';
import { outcome } from '../setup/waiting.ts';

/** The club's tables on a real database, and cloud sessions that use them without a screen. */

const ClubDatabase = clubDatabase(Postgres);
let count = 0;

export interface TestClub {
  /** A cloud session of its own, with its own connection. */
  open(): Session;
}

export function useClub(): TestClub {
  const place = useDatabase();
  const open = (): Session => {
    const session = new Session(`club-${++count}`);
    session.locale.timeZone = 'Europe/Rome';
    const db = new ClubDatabase(session as unknown as DatabaseSession);
    db.setOptions(place.url);
    session.defaultInstance['DBCorvalle'] = db;
    return session;
  };
  beforeAll(async () => {
    const db = databaseOf(open());
    db.createDb = function* () {};
    await outcome(db.updateSchema());
  });
  return { open };
}

export const databaseOf = (session: Session): Database => session.defaultInstance['DBCorvalle'] as Database;

/** A document marked for insertion; its values come after the defaults. */
export function create<N extends keyof typeof CVDB>(
  app: Session,
  name: N,
  values: Partial<InstanceType<(typeof CVDB)[N]>>,
): InstanceType<(typeof CVDB)[N]> {
  const doc = new CVDB[name](app) as InstanceType<(typeof CVDB)[N]>;
  doc.inserted = true;
  return Object.assign(doc, values);
}

/** Inserts a row as it stands: none of the hooks of a save run. */
export async function store<N extends keyof typeof CVDB>(
  app: Session,
  name: N,
  values: Partial<InstanceType<(typeof CVDB)[N]>>,
): Promise<InstanceType<(typeof CVDB)[N]>> {
  const doc = create(app, name, values);
  await outcome(databaseOf(app).execute({ qry: doc.getInsertQuery()! }));
  return doc;
}
