import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect } from 'vitest';
import '../../src/app/register.ts';
import '../../src/app/cloud/register.ts';
import { CVDB, type DocumentName } from '../../src/app/documents/registry.ts';
import { resources } from '../../src/app/resources.ts';
import { clubDatabase } from '../../src/app/schema/db-corvalle.ts';
import { state } from '../../src/server/core/process/state.ts';
import type { FileSystem } from '../../src/server/core/services.ts';
import { Session } from '../../src/server/core/session/session.ts';
import type { Database } from '../../src/server/database/database.ts';
import { Postgres } from '../../src/server/database/drivers/postgres/postgres.ts';
import '../../src/server/database/drivers/postgres/schema.ts';
import type { DatabaseSession } from '../../src/server/database/model/session.ts';
import '../../src/server/datamap/register.ts';
import '../../src/server/documents/register.ts';
import { NodeDriver } from '../../src/server/fs/node/node-driver.ts';
import { useDatabase } from '../setup/database.ts';
import { outcome } from '../setup/waiting.ts';

/** The club's tables on a real database, and cloud sessions that use them without a screen. */

const ClubDatabase = clubDatabase(Postgres);
let count = 0;

export interface TestClub {
  /** A cloud session of its own, with its own connection. */
  open(): Session;
  /** The mails that have left since the last look, as texts: there is no service for them. */
  mails(): string[];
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

  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'club-files-'));
  const outbox = path.join(folder, 'files/private/outbox');
  const files = state.fs;
  beforeAll(() => {
    fs.mkdirSync(path.join(folder, 'resources'));
    for (const [name, address] of Object.entries(resources)) {
      const source = `src/assets/resources/${name}${path.extname(address)}`;
      if (fs.existsSync(source)) fs.copyFileSync(source, path.join(folder, address.slice(3)));
    }
    state.fs = new NodeDriver({
      rootPath: folder,
      publicUrl: 'http://club.test/club',
    }) as unknown as FileSystem;
  });
  afterAll(() => {
    if (files) state.fs = files;
    else delete state.fs;
    fs.rmSync(folder, { recursive: true });
  });
  const mails = (): string[] => {
    const names = fs.existsSync(outbox) ? fs.readdirSync(outbox).toSorted() : [];
    return names.map((name) => {
      const file = path.join(outbox, name);
      const text = fs.readFileSync(file, 'utf8');
      fs.rmSync(file);
      return text;
    });
  };
  return { open, mails };
}

/** The statements that a session sends from now on. */
export function statementsOf(session: Session): string[] {
  const db = databaseOf(session);
  const sent: string[] = [];
  const execute = db._executeSQL.bind(db);
  db._executeSQL = (client, sql, ...rest) => {
    sent.push(sql);
    return execute(client, sql, ...rest);
  };
  return sent;
}

/**
 * Holds the session back before a statement that begins so, until another one waits for its locks. Tells when it has come
 * that far.
 */
export function holdBefore(session: Session, beginning: string): Promise<void> {
  const db = databaseOf(session);
  const execute = db._executeSQL.bind(db);
  const blocked =
    'select 1 from pg_locks where not granted and pg_backend_pid() = any(pg_blocking_pids(pid))';
  return new Promise((reached) => {
    db._executeSQL = async (client, sql, ...rest) => {
      if (sql.startsWith(beginning)) {
        reached();
        await expect.poll(async () => (await execute(client, blocked, true, [])).rows).not.toHaveLength(0);
      }
      return await execute(client, sql, ...rest);
    };
  });
}

export const databaseOf = (session: Session): Database => session.defaultInstance['DBCorvalle'] as Database;

/** Does something while the database fails at whatever needs that table. */
export async function withoutTable(
  club: TestClub,
  name: string,
  work: () => Promise<unknown>,
): Promise<void> {
  const rename = (from: string, to: string): Promise<unknown> =>
    outcome(databaseOf(club.open()).runSQL(`alter table ${from} rename to ${to}`, false));
  await rename(name, 'Gone');
  try {
    await work();
  } finally {
    await rename('Gone', name);
  }
}

/** A document marked for insertion; its values come after the defaults. */
export function create<N extends DocumentName>(
  app: Session,
  name: N,
  values: Partial<InstanceType<(typeof CVDB)[N]>>,
): InstanceType<(typeof CVDB)[N]> {
  const doc = new CVDB[name](app) as InstanceType<(typeof CVDB)[N]>;
  doc.inserted = true;
  return Object.assign(doc, values);
}

/** Inserts a row as it stands: none of the hooks of a save run. */
export async function store<N extends DocumentName>(
  app: Session,
  name: N,
  values: Partial<InstanceType<(typeof CVDB)[N]>>,
): Promise<InstanceType<(typeof CVDB)[N]>> {
  const doc = create(app, name, values);
  await outcome(databaseOf(app).execute({ qry: doc.getInsertQuery()! }));
  return doc;
}
