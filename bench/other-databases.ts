import { schema } from '../src/app/schema/db-corvalle.ts';
import { connect, endPools } from '../src/server/database/drivers/mysql/client.ts';
import { MySQL } from '../src/server/database/drivers/mysql/mysql.ts';
import '../src/server/database/drivers/mysql/schema.ts';
import '../src/server/database/remote/register.ts';
import { serveOffice } from '../test/database/connector.ts';
import { startMariaDB } from '../test/setup/mariadb-server.ts';
import { outcome, timed } from './database.ts';
import type { Figure } from './server-core.ts';

const rounds = 500;

/** The club's tables on MariaDB, also behind a connector. It needs the package mysql2. */
export async function measureOtherDatabases(): Promise<Figure[]> {
  const server = await startMariaDB();
  if (!server) throw new Error('MariaDB is not installed');
  // The app does not bring it along, and the other measures do without.
  const { createConnection } = await import('mysql2/promise');
  const first = await createConnection({ uri: server.url });
  await first.query('create database club');
  await first.end();
  const url = `${server.url}/club`;
  const open = (): MySQL => {
    const db = Object.assign(new MySQL(), { schema });
    db.setOptions(url);
    return db;
  };
  const end = serveOffice(() => connect(url));
  try {
    const update = await timed(() => outcome(open().updateSchema()));
    const again = await timed(() => outcome(open().updateSchema()));

    const db = open();
    await outcome(db.executeSQL("insert into Codici (Codice) values ('a')", false, []));
    const select = async (from: MySQL): Promise<number> => {
      const byKey = () => outcome(from.executeSQL('select * from Codici where Codice = ?', true, ['a']));
      await byKey();
      return (
        (await timed(async () => {
          for (let i = 0; i < rounds; i++) await byKey();
        })) / rounds
      );
    };
    const outside = await select(db);
    await outcome(db.beginTransaction());
    const inside = await select(db);
    await outcome(db.rollbackTransaction());
    const remote = open();
    remote.setRemoteConnector('office/club', '');
    const far = await select(remote);
    return [
      { what: 'MariaDB: select by key, outside a transaction', measured: outside, limit: 1, unit: 'ms' },
      { what: 'MariaDB: select by key, in a transaction', measured: inside, limit: 0.5, unit: 'ms' },
      { what: 'a connector adds to a statement', measured: far - inside, limit: 1, unit: 'ms' },
      { what: "MariaDB: first update of the club's schema", measured: update, limit: 1000, unit: 'ms' },
      { what: 'MariaDB: second start', measured: again, limit: 20, unit: 'ms' },
    ];
  } finally {
    end();
    await endPools();
    await server.stop();
  }
}
