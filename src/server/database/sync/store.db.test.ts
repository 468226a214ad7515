import { describeStoredMessages } from '../../../../test/database/messages.ts';
import { databaseSession } from '../../../../test/database/session.ts';
import { useDatabase } from '../../../../test/setup/database.ts';
import { Postgres } from '../drivers/postgres/postgres.ts';

const place = useDatabase();

describeStoredMessages((sync = {}) => {
  const db = new Postgres(databaseSession({ sync }));
  db.schema = { name: 'DBTest' };
  db.setOptions(place.url);
  return db;
});
