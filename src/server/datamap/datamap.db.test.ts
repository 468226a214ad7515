import { describeDataMaps } from '../../../test/datamap/journey.ts';
import { mapSession } from '../../../test/datamap/map.ts';
import { useDatabase } from '../../../test/setup/database.ts';
import { Postgres } from '../database/drivers/postgres/postgres.ts';
import './register.ts';

const place = useDatabase();

describeDataMaps(() => {
  const db = new Postgres(mapSession());
  db.setOptions(place.url);
  return db;
}, 'serial primary key');
