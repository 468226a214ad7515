import { generateUID24 } from '../../shared/ids.ts';
import { getClassByName } from '../core/namespace.ts';
import type { Database } from './database.ts';
import type { SqlResult } from './model/dialect.ts';

/**
 * The query log: what the objects of one database class do, a JSON record a line, in a file of the temporary area. It
 * is written without waiting and never holds up or fails what it records.
 */

export interface LogRecord {
  ts: Date;
  dbId: string;
  msgId: number;
  pending: number;
  command?: string;
  tr?: boolean;
  ERROR?: string;
  result?: 'OK';
  rows?: number;
  elapsed?: number;
}

/** What the log needs of a file, as the file system of the process gives it. */
interface AppendableFile {
  append(done: (result: unknown, error?: unknown) => void): void;
  write(text: string, offset: undefined, size: undefined, position: undefined, done: () => void): void;
  close(done: () => void): void;
}

/** The members of a database class that the log uses; every class has its own. */
export interface LoggedClass {
  logEnabled?: boolean;
  logFile?: AppendableFile | undefined;
  openLogCallbacks?: ((file: AppendableFile | undefined, error?: unknown) => void)[] | undefined;
}

function loggedClassOf(db: Database): LoggedClass | undefined {
  if (!db.app || !db.schema.type) return undefined;
  return getClassByName(db.schema.type) as LoggedClass | undefined;
}

/** Writes the record of a start, or with that record at hand the one of its end. */
export function writeLog(db: Database, outcome: unknown, start?: LogRecord): LogRecord | undefined {
  const owner = loggedClassOf(db);
  if (!owner?.logEnabled) return undefined;
  const logger = (db.logger ??= { id: generateUID24(), msgCounter: 0 });
  const ts = new Date();
  const record: LogRecord = {
    ts,
    dbId: logger.id,
    msgId: start ? start.msgId : logger.msgCounter++,
    pending: db.pendingOperations ?? 0,
  };
  if (!start) {
    record.command = String(outcome);
    record.tr = db.isInTransaction();
  } else {
    if (outcome instanceof Error) record.ERROR = outcome.message;
    else record.result = 'OK';
    if (isResult(outcome)) record.rows = db.getRowCount(outcome);
    record.elapsed = ts.getTime() - start.ts.getTime();
  }
  const line = `${JSON.stringify(record)}\n`;
  openLog(db, owner, (file) => file?.write(line, undefined, undefined, undefined, () => {}));
  return record;
}

const isResult = (outcome: unknown): outcome is SqlResult =>
  typeof outcome === 'object' && outcome !== null && 'rows' in outcome;

/** Makes sure that the class's log file is open. */
export function openLogFile(db: Database, done: (result: null, error?: unknown) => void): void {
  const owner = loggedClassOf(db);
  if (owner) openLog(db, owner, (_, error) => done(null, error));
  else done(null);
}

function openLog(
  db: Database,
  owner: LoggedClass,
  done: NonNullable<LoggedClass['openLogCallbacks']>[0],
): void {
  if (owner.logFile) return done(owner.logFile);
  if (owner.openLogCallbacks) {
    owner.openLogCallbacks.push(done);
    return;
  }
  const waiting = (owner.openLogCallbacks = [done]);
  const file = db.app!.fs?.file(`${db.schema.name}.log`, 'temp') as AppendableFile | undefined;
  const opened = (_?: unknown, error?: unknown): void => {
    owner.openLogCallbacks = undefined;
    if (!error) owner.logFile = file;
    for (const tell of waiting) tell(owner.logFile, error);
  };
  if (file) file.append(opened);
  else opened(null, new Error('There is no file system for the query log'));
}

/** Closes it; the next record opens it again. */
export function closeLogFile(db: Database, done: () => void): void {
  const owner = loggedClassOf(db);
  const file = owner?.logFile;
  if (!file) return done();
  file.close(() => {
    owner.logFile = undefined;
    done();
  });
}
