import type { Waiting } from '../../../shared/coroutine.ts';
import { invoke } from '../../../shared/waiting-methods.ts';
import { host, isOffline } from '../host.ts';
import { getClassByName } from '../namespace.ts';
import { failureOf, log } from './log.ts';
import { state } from './state.ts';

/** What an update needs of the app's database classes. */
export interface InstallableDatabase {
  name: string;
  phccn?: unknown;
  readOnlySchema?: boolean;
  _driver?: string;
  createDBcallback?: ((error?: unknown) => void) | undefined;
  updateSchema(): Waiting<unknown>;
  closeConnection(): void;
}

interface DatabaseClass {
  new (app?: object): InstallableDatabase;
  schemaUpdated?: boolean;
}

const sender = 'App.updateDbSchema';

/** Who waits for the running update. */
let waiting: ((errors?: string) => void)[] | undefined;

/** Brings every database of the app up to date; gives the texts of all failures, a line each. */
export function updateDbSchema(done: (errors?: string) => void): void {
  if (waiting) {
    waiting.push(done); // a second update beside the first would take the first one's answers away
    return;
  }
  const names = state.databaseList ?? [];
  if (!names.length) return done();
  waiting = [done];
  state.dbToInstall = Object.create(null) as Record<string, InstallableDatabase>;
  const errors: string[] = [];
  let left = names.length;
  const finish = (error?: string): void => {
    if (error) errors.push(error);
    if (--left) return;
    if (!isOffline()) log('INFO', 'All database created/updated', sender);
    const told = waiting ?? [];
    waiting = undefined;
    for (const tell of told) tell(errors.length ? errors.join('\n') : undefined);
  };
  for (const name of names) updateOne(name, finish);
}

function updateOne(name: string, finish: (error?: string) => void): void {
  const databaseClass = getClassByName(name) as DatabaseClass;
  let database: InstallableDatabase;
  try {
    if (!databaseClass) throw new Error(`No database is published as ${name}, which its schema is called`);
    database = isOffline() ? new databaseClass(state.sessionMap['S1']) : new databaseClass();
  } catch (error) {
    return finish(reportFailure(name, error));
  }
  const untouched = isOffline() ? database._driver === 'None' : database.phccn || database.readOnlySchema;
  if (untouched) return finish();
  state.dbToInstall![name] = database;
  if (isOffline()) console.log(`${name}.updateSchema`);
  invoke(database, 'updateSchema', [], (_, error) => {
    databaseClass.schemaUpdated = !error;
    if (!isOffline()) log('DEBUG', 'Database created/updated', sender, { dbname: name });
    try {
      database.closeConnection();
    } finally {
      finish(error ? reportFailure(name, error) : undefined);
    }
  });
}

function reportFailure(name: string, error: unknown): string {
  const { message } = failureOf(error);
  if (!isOffline()) log('WARN', `Database create/update failed: ${message}`, sender, { dbname: name });
  return `Can't create/update db ${name}: ${message}`;
}

export function handleInstallMsg(): void {
  if (!state.info) {
    const missing = 'Missing App.info structure, which register.ts has to set as state.info';
    host.send({ type: 'instres', cnt: { err: state.uncaughtException ?? missing } });
    return;
  }
  updateDbSchema((err) => host.send({ type: 'instres', cnt: err ? { err } : { appinfo: state.info } }));
}

export function handleTestStartMsg(msg: { cnt?: { testAutoId?: string } }): void {
  updateDbSchema((err) => {
    const testAutoId = msg.cnt?.testAutoId;
    host.send({
      type: 'testres',
      cnt: { ...(err ? { err } : {}), ...(testAutoId === undefined ? {} : { testAutoId }) },
    });
  });
}

export function handleCreateDBResultMsg(msg: { dbname: string; err?: unknown }): void {
  const from = 'App.handleCreateDBResultMsg';
  const database = state.dbToInstall?.[msg.dbname];
  if (!database) return log('WARN', "Can't route CreateDBResult: datamodel not found", from, msg);
  const answer = database.createDBcallback;
  if (!answer) return log('WARN', "Can't route CreateDBResult: callback not found", from, msg);
  log('DEBUG', 'Database created', from, { dbname: database.name });
  database.createDBcallback = undefined;
  answer(msg.err);
}
