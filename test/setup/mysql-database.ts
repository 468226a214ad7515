import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, describe, inject } from 'vitest';
import { endPools } from '../../src/server/database/drivers/mysql/client.ts';

/** For tests that need MariaDB and its client; see `mariadb.ts`. */
export const describeOnMySQL = inject('mysqlUrl') ? describe : describe.skip;

/** Gives a group of tests an empty database of its own, dropped at its end. */
export function useMySQL(): { readonly url: string } {
  const name = `t_${randomUUID().replaceAll('-', '')}`;
  const run = async (sql: string): Promise<void> => {
    const { createConnection } = await import('mysql2/promise');
    const connection = await createConnection({ uri: inject('mysqlUrl') });
    try {
      await connection.query(sql);
    } finally {
      await connection.end();
    }
  };
  beforeAll(() => run(`create database ${name}`));
  afterAll(async () => {
    await endPools();
    await run(`drop database ${name}`);
  });
  return { url: `${inject('mysqlUrl')}/${name}` };
}
