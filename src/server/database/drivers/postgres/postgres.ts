import { publish } from '../../../core/namespace.ts';
import { Database } from '../../database.ts';
import type { SqlClient, SqlResult } from '../../model/dialect.ts';
import { logFailure, refuseInPage } from '../pools.ts';
import { connect } from './client.ts';
import { dialect } from './dialect.ts';

/** PostgreSQL, the database of the app process. */
export class Postgres extends Database {
  static override readonly dialect = dialect;
  static readonly msgTypeMap = { createDB: 'cdb' } as const;

  declare private isForSearches?: true;

  override getDBClass(): typeof Database {
    return Postgres;
  }

  override async _openConnection(): Promise<SqlClient> {
    refuseInPage('PostgreSQL');
    const { longestResult = Infinity, longestSearch = 0 } = this;
    return connect(String(this.options), longestResult, this.isForSearches && longestSearch);
  }

  override forSearches(): Database {
    if (this.remoteConnector) return this;
    const { app, options, caseSensitive, secretColumns, longestResult, longestSearch } = this;
    const settings = { options, caseSensitive, secretColumns, longestResult, longestSearch };
    return Object.assign(new (this.constructor as typeof Postgres)(app), settings, { isForSearches: true });
  }

  override _executeSQL(
    client: SqlClient,
    sql: string,
    readOnly: boolean,
    parameters: readonly unknown[],
  ): Promise<SqlResult> {
    return logFailure(this, 'Postgres', sql, client.run(sql, parameters, readOnly));
  }
}
publish('Postgres', Postgres);
