import { describeDocuments } from '../../../test/documents/journey.ts';
import { librarySession } from '../../../test/documents/library.ts';
import { describeOnMySQL, useMySQL } from '../../../test/setup/mysql-database.ts';
import { MySQL } from '../database/drivers/mysql/mysql.ts';
import '../database/drivers/mysql/schema.ts';
import './register.ts';

describeOnMySQL('on MariaDB', () => {
  const place = useMySQL();
  describeDocuments(() => librarySession(MySQL, place.url));
});
