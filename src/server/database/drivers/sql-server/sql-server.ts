import { publish } from '../../../core/namespace.ts';
import { Database } from '../../database.ts';
import type { SqlClient } from '../../model/dialect.ts';
import { refuseInPage } from '../pools.ts';
import { connect } from './client.ts';
import { dialect } from './dialect.ts';

/** Microsoft SQL Server. Its client is not installed with the app. */
export class SQLServer extends Database {
  static override readonly dialect = dialect;

  override getDBClass(): typeof Database {
    return SQLServer;
  }
  override getDBName(): string {
    return this.name;
  }
  override async _openConnection(): Promise<SqlClient> {
    refuseInPage('SQL Server');
    return connect(this.options);
  }
}
publish('SQLServer', SQLServer);
