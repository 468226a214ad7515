/** What the drivers use of clients that are not installed with the app. */

declare module 'mysql2/promise' {
  export interface Field {
    name: string;
    columnType: number;
    characterSet: number;
  }
  export interface Connection {
    query(sql: string): Promise<[answer: unknown, fields?: Field[]]>;
    execute(sql: string, values: unknown[]): Promise<[answer: unknown, fields?: Field[]]>;
    release(): void;
    destroy(): void;
  }
  /** The connection itself, behind the one with promises. */
  interface PlainConnection {
    query(sql: string, done: (error: Error | null) => void): void;
    on(event: 'error', listener: (error: Error) => void): void;
    destroy(): void;
  }
  export interface Pool {
    getConnection(): Promise<Connection>;
    on(event: 'connection', listener: (connection: PlainConnection) => void): void;
    end(): Promise<void>;
  }
  export function createPool(options: object): Pool;
  export function createConnection(options: object): Promise<Connection & { end(): Promise<void> }>;
}

declare module 'mssql' {
  export interface Request {
    input(name: string, value: unknown): void;

    query(sql: string): Promise<Result>;
  }
  export interface Result {
    recordsets: Record<string, unknown>[][];
    rowsAffected: number[];
  }
  export interface Transaction {
    begin(): Promise<unknown>;
    commit(): Promise<void>;
    rollback(): Promise<void>;
    request(): Request;
    on(event: 'rollback', listener: (aborted: boolean) => void): void;
  }
  export interface ConnectionPool {
    connect(): Promise<unknown>;
    close(): Promise<void>;
    request(): Request;
    transaction(): Transaction;
    on(event: 'error', listener: (error: Error) => void): void;
  }
  const client: {
    ConnectionPool: {
      new (options: object): ConnectionPool;
      parseConnectionString(text: string): object;
    };
  };
  export default client;
}

declare module 'oracledb' {
  export type BindParameters = Record<string, unknown>;
  export interface Column {
    name: string;
    dbType: unknown;
  }
  /** How the values of a column come. */
  export interface Fetched {
    type: unknown;
    converter?: (value: any) => unknown;
  }
  export interface Options {
    outFormat?: unknown;
    autoCommit?: boolean;
    fetchTypeHandler?: (column: Column) => Fetched | undefined;
  }
  export interface Result {
    rows?: Record<string, unknown>[];
    rowsAffected?: number;
    outBinds?: Record<string, number[]>;
  }
  export interface Connection {
    execute(sql: string, binds: BindParameters, options: Options): Promise<Result>;
    commit(): Promise<void>;
    rollback(): Promise<void>;
    close(options?: { drop: boolean }): Promise<void>;
  }
  export interface Pool {
    getConnection(): Promise<Connection>;
    close(drainTime: number): Promise<void>;
  }
  export interface PoolOptions {
    sessionCallback: (connection: Connection, tag: string, done: (error?: unknown) => void) => void;
    [option: string]: unknown;
  }
  export interface Client {
    createPool(options: PoolOptions): Promise<Pool>;
    OUT_FORMAT_OBJECT: unknown;
    BIND_OUT: unknown;
    NUMBER: unknown;
    STRING: unknown;
    BUFFER: unknown;
    DB_TYPE_DATE: unknown;
    DB_TYPE_TIMESTAMP_LTZ: unknown;
    DB_TYPE_CLOB: unknown;
    DB_TYPE_NCLOB: unknown;
    DB_TYPE_BLOB: unknown;
  }
  const client: Client;
  export default client;
}
