import { randomUUID } from 'node:crypto';
import pg from 'pg';
import { afterAll, beforeAll, inject } from 'vitest';
import { endPools } from '../../src/server/database/drivers/postgres/client.ts';

/** Where a test file's own database is. */
export interface TestDatabase {
  /** The server's address without a database. */
  readonly server: string;
  readonly name: string;
  /** The whole address. */
  readonly url: string;
}

/** Gives the test file an empty PostgreSQL database of its own, dropped at its end. */
export function useDatabase(): TestDatabase {
  const name = `t_${randomUUID().replaceAll('-', '')}`;
  const run = async (sql: string): Promise<void> => {
    const client = new pg.Client(`${inject('pgUrl')}/postgres`);
    await client.connect();
    try {
      await client.query(sql);
    } finally {
      await client.end();
    }
  };
  beforeAll(() => run(`create database ${name}`));
  afterAll(async () => {
    // A test that failed inside a transaction still holds its connection.
    await Promise.race([endPools(), new Promise((resolve) => setTimeout(resolve, 500))]);
    await run(`drop database ${name} with (force)`);
  });
  return {
    name,
    get server() {
      return inject('pgUrl');
    },
    get url() {
      return `${inject('pgUrl')}/${name}`;
    },
  };
}
