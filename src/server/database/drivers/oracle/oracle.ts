import { publish } from '../../../core/namespace.ts';
import { Database } from '../../database.ts';
import type { SqlClient } from '../../model/dialect.ts';
import { refuseInPage } from '../pools.ts';
import { connect } from './client.ts';
import { dialect } from './dialect.ts';

/** Oracle Database, from version 12 on. Its client is not installed with the app. */
export class Oracle extends Database {
  static override readonly dialect = dialect;

  override getDBClass(): typeof Database {
    return Oracle;
  }
  override getDBName(): string {
    return this.name;
  }
  override async _openConnection(): Promise<SqlClient> {
    refuseInPage('Oracle');
    return connect(this.options);
  }
}
publish('Oracle', Oracle);
