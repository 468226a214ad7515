import type { Waiting } from '../../../shared/coroutine.ts';
import { deleteSession } from '../../../server/core/process/sessions.ts';
import { Session } from '../../../server/core/session/session.ts';
import type { Database } from '../../../server/database/database.ts';
import { DBCorvalle } from '../../schema/db-corvalle.ts';
import { databaseOf } from '../sql.ts';
import { fillEmptyClub } from './fill.ts';

/** Only the database that the host brings along gets the small club; one that somebody named keeps what it has. */
if (process.env['EMBEDDED_DATABASE']) {
  const { prototype } = DBCorvalle;
  const driver = Object.getPrototypeOf(prototype) as Database;
  prototype.updateSchema = function* (this: Database): Waiting<void> {
    yield* driver.updateSchema.call(this);
    yield* begin();
  };
}

function* begin(): Waiting<void> {
  const app = new Session('first-club');
  app.locale.timeZone = 'Europe/Rome';
  try {
    const [staff, member] = yield* fillEmptyClub(app);
    if (!staff || !member) return;
    console.log(
      'The database was empty and holds a small club now. Log in as one of the staff or as a member:',
    );
    for (const { email, password } of [staff, member]) console.log(`  ${email}  ${password}`);
  } finally {
    yield* databaseOf(app).closeConnection();
    deleteSession(app.id);
  }
}
