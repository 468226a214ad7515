import { isOffline } from '../../../core/host.ts';
import { publish } from '../../../core/namespace.ts';
import { log } from '../../../core/process/log.ts';
import { Database } from '../../database.ts';
import type { SqlClient, SqlResult } from '../../model/dialect.ts';
import { connect } from './client.ts';
import { dialect } from './dialect.ts';

/** PostgreSQL, the database of the app process. */
export class Postgres extends Database {
  static override readonly dialect = dialect;
  static readonly msgTypeMap = { createDB: 'cdb' } as const;

  override getDBClass(): typeof Database {
    return Postgres;
  }

  override async _openConnection(): Promise<SqlClient> {
    if (isOffline()) throw new Error('PostgreSQL is supported only in the server process');
    return connect(String(this.options));
  }

  override async _executeSQL(
    client: SqlClient,
    sql: string,
    readOnly: boolean,
    parameters: readonly unknown[],
  ): Promise<SqlResult> {
    try {
      return await client.run(sql, parameters, readOnly);
    } catch (error) {
      const database = this.schema.name;
      log('WARN', `Error while executing query: ${String(error)}`, 'Postgres.executeSQL', { sql, database });
      throw error;
    }
  }
}
publish('Postgres', Postgres);
