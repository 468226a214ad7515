import { describeDataMaps } from '../../../test/datamap/journey.ts';
import { mapSession } from '../../../test/datamap/map.ts';
import { useSQLite } from '../../../test/setup/sqlite.ts';
import { SQLite } from '../database/drivers/sqlite/sqlite.ts';
import './register.ts';

useSQLite();
describeDataMaps(() => new SQLite(mapSession()), 'integer primary key autoincrement');
