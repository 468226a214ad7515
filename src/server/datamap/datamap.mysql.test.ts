import { describeDataMaps } from '../../../test/datamap/journey.ts';
import { mapSession } from '../../../test/datamap/map.ts';
import { describeOnMySQL, useMySQL } from '../../../test/setup/mysql-database.ts';
import { MySQL } from '../database/drivers/mysql/mysql.ts';
import './register.ts';

describeOnMySQL('on MariaDB', () => {
  const place = useMySQL();
  describeDataMaps(() => {
    const db = new MySQL(mapSession());
    db.setOptions(place.url);
    return db;
  }, 'int auto_increment primary key');
});
