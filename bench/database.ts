import { chmod, mkdtemp, rm } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { embeddedServer } from '../src/host/database/database.ts';
import type { Session } from '../src/server/core/session/session.ts';
import type { Database } from '../src/server/database/database.ts';
import { run, type Waiting } from '../src/shared/coroutine.ts';
import { endPools } from '../src/server/database/drivers/postgres/client.ts';

/** Does something with an empty database, on a server that lives no longer than that. */
export async function withDatabase<T>(work: (address: string) => Promise<T>, schema = 'data'): Promise<T> {
  const folder = await mkdtemp(path.join(os.tmpdir(), 'club-bench-'));
  await chmod(folder, 0o755); // as root, the server runs under another user
  const server = await embeddedServer(folder, 'bench');
  try {
    await server.create(schema);
    return await work(`${server.address}/bench-${schema}`);
  } finally {
    await endPools();
    await server.stop();
    await rm(folder, { recursive: true, force: true });
  }
}

export const outcome = <T>(work: Waiting<T>): Promise<T> =>
  new Promise((resolve, reject) =>
    run(work, (result, error) => (error ? reject(error as Error) : resolve(result as T))),
  );

/** Milliseconds for one run. */
export async function timed(job: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await job();
  return performance.now() - start;
}

/** The club's database as a session has it. */
export const databaseOf = (session: Session): Database => session.defaultInstance['DBCorvalle'] as Database;

/** Gives what tells how many statements the session has sent since. */
export function countStatements(session: Session): () => number {
  const db = databaseOf(session);
  const execute = db._executeSQL.bind(db);
  let statements = 0;
  db._executeSQL = (...args) => {
    statements++;
    return execute(...args);
  };
  return () => statements;
}
