import type { Waiting } from '../../../shared/coroutine.ts';
import type { SyncConnectOutcome } from '../../../shared/wire/sync-envelope.ts';
import { getClassByName } from '../../core/namespace.ts';
import type { Session } from '../../core/session/session.ts';
import { Crypt } from '../../crypt/crypt.ts';
import type { Database } from '../../database/database.ts';
import type { DocumentClass } from '../../documents/types.ts';
import type { SyncDO } from './sync-do.ts';

/** The tables of the classes that phones keep, as one number: a phone and a cloud with different ones can't exchange rows. */

/** No table has it: the phone's own are not as they should be. */
const unusable = '0'.repeat(54);

const by =
  <T>(...keys: ((entry: T) => string | undefined)[]) =>
  (one: T, other: T): number => {
    for (const key of keys) {
      const [first = '', second = ''] = [key(one), key(other)];
      if (first !== second) return first < second ? -1 : 1;
    }
    return 0;
  };
const byName = by<{ name?: string }>(({ name }) => name);

/** A phone with other tables may not connect. */
export function* refuseOtherTables(plugin: SyncDO, outcome: SyncConnectOutcome): Waiting<void> {
  const client = plugin.sync.connectOptions['DOHash'];
  const server = client && (yield* plugin.getDataStoreHash());
  if (server === client) return;
  const hashes = `server: ${String(server)}, client: ${String(client)}`;
  outcome.cancel = true;
  outcome.cancelReason = `Client's dataStore differs from that of the server (${hashes})`;
  plugin.app.dttobj.addWarning('', `SyncDO: ${outcome.cancelReason}`);
}

export function* dataStoreHash(app: Session, classes: readonly string[]): Waiting<string> {
  const entries = [];
  for (const name of classes) {
    const { schema } = getClassByName(name) as DocumentClass;
    const { datamodel: dm, dmCode } = schema;
    if (!dm) continue;
    const db = app.getDefaultInstance(dm) as Database;
    const { schemaUpdated } = db.constructor as { schemaUpdated?: boolean };
    if (app.runsLocally() && !schemaUpdated) return unusable;
    const table = db.schema.tables!.find(({ name }) => name === db.getObjDMCode(dmCode))!;
    const { fields, fks, indexes } = table;
    entries.push({
      table: table.name,
      dm,
      fields: fields.toSorted(byName),
      ...(fks && { fks: fks.toSorted(byName) }),
      ...(indexes && { indexes: indexes.toSorted(byName) }),
    });
  }
  entries.sort(
    by(
      ({ dm }) => dm,
      ({ table }) => table,
    ),
  );
  return yield* Crypt.computeHash(app, JSON.stringify(entries));
}
