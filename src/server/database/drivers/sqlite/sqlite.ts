import { publish } from '../../../core/namespace.ts';
import { Database } from '../../database.ts';
import type { DriverType } from '../../model/datatypes.ts';
import type { SqlClient } from '../../model/dialect.ts';
import type { JsonQuery } from '../../model/query.ts';
import { dialect } from './dialect.ts';
import './schema.ts';
import { nativeStore, type SqlitePlugin } from './native-store.ts';
import { SQLitePool, type OpenStore } from './pool.ts';

/** What the phone's device object tells. */
interface Phone {
  sqlite?: SqlitePlugin;
  isInShell?: boolean;
  webview?: string;
}

/** SQLite, the database of a phone: the phone's own, or one in the web view. */
export class SQLite extends Database {
  static override readonly dialect = dialect;
  /** By database name. */
  static readonly pools = new Map<string, SQLitePool>();
  /** Opens databases in the web view; the page's entry hands it in. */
  static openInPage?: OpenStore;

  /** The store that the app wants; with "None" the phone keeps no such database. */
  declare _driver?: DriverType;

  override getDBClass(): typeof Database {
    return SQLite;
  }

  /** The store in use. */
  get driver(): DriverType {
    const phone = this.app?.device as Phone | undefined;
    const isNative =
      phone?.sqlite && phone.isInShell && (phone.webview === 'WK' || this._driver === 'Native');
    return isNative ? 'Native' : 'WebSQL';
  }
  set driver(driver: DriverType) {
    this._driver = driver;
  }

  getPool(): SQLitePool {
    const name = this.schema.name!;
    let pool = SQLite.pools.get(name);
    if (!pool) {
      pool = new SQLitePool(name, this.driver);
      SQLite.pools.set(name, pool);
      console.warn(`${name} use ${pool.driver} driver`);
    }
    return pool;
  }

  /** An alias in a delete needs the word before it. */
  override createSqlStatement(query: JsonQuery, parameters?: unknown[]): string {
    const sql = super.createSqlStatement(query, parameters);
    if (query.type !== 'd' || !query.alias) return sql;
    return sql.replace(/^delete from (?:"(?:[^"]|"")*"|\w+)/, '$& as');
  }

  override async _openConnection(): Promise<SqlClient> {
    const pool = this.getPool();
    const open =
      pool.driver === 'Native' ? nativeStore((this.app!.device as Phone).sqlite!) : SQLite.openInPage;
    if (!open) throw new Error('Unable to open the database');
    return pool.connect(open);
  }
}
publish('SQLite', SQLite);
