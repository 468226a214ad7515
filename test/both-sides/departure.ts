import type { Waiting } from '../../src/shared/coroutine.ts';
import { publish } from '../../src/server/core/namespace.ts';
import { SQLite } from '../../src/server/database/drivers/sqlite/sqlite.ts';
import type { DatabaseSession } from '../../src/server/database/model/session.ts';
import type { SelectQuery } from '../../src/server/database/model/query.ts';

/** A ride in the page's own database, with the time at which it starts, for forms of any family. */

class Rides extends SQLite {
  constructor(app: DatabaseSession) {
    super(app);
    this.schema.name = 'Test.Rides';
  }
}
publish('Test.Rides', Rides);

export function* writeRide(app: DatabaseSession): Waiting<void> {
  const db = new Rides(app);
  yield* db.executeSQL('drop table if exists Ride', false);
  yield* db.executeSQL('create table Ride (Id integer primary key, Start text, Open integer)', false);
  yield* db.executeSQL("insert into Ride values (1, '2012-05-03T08:30:00.000Z', 0)", false);
}

const query: SelectQuery = {
  type: 's',
  dm: 'Test.Rides',
  select: ['Id', 'Start', 'Open'].map((expr) => ({ expr, from: '' })),
  from: [{ expr: 'Ride' }],
};

export const ride = {
  class: 'DataMap',
  name: 'ride',
  query,
  p: [
    { name: 'Id', datatype: 'i', pk: true, unbound: false },
    { name: 'Start', datatype: 'dt', unbound: false },
    { name: 'Open', datatype: 'b', unbound: false },
  ],
} as const;
