import type { Waiting } from '../../shared/coroutine.ts';
import type { Database } from './database.ts';
import type { JsonQuery } from './model/query.ts';

/** What screens and documents pass to `query`, `execute` and `prepare`. */
export interface QueryDefinition {
  id?: string;
  name?: string;
  /** The query, or the text of one. */
  qry: JsonQuery | string;
  /** The columns of the result. */
  sch?: object;
  view?: object;
  /** The calling object: a view, a document or the session. */
  this?: object;
}

/** What a database needs of a data map. */
export interface QueryResult {
  elapsedTimes?: { tot?: number };
  load(options?: object): Waiting<unknown>;
  /** Puts the present values of screen elements into the query's references to them. */
  attachClientRefsObserver(): void;
}

/** Data maps stand above databases; whoever makes them hands this in. */
export interface DataMaps {
  create(database: Database, definition: QueryDefinition): QueryResult;
  /** The tokens of a query that stand for values of screen elements. */
  getClientRefs(query: JsonQuery): unknown[];
}
