import { describeOnMySQL, useMySQL } from '../setup/mysql-database.ts';
import { describeWebApi } from './journey.ts';

describeOnMySQL('on MariaDB', () => {
  process.env['LIBRARY_DATABASE'] = useMySQL().url;
  describeWebApi(255);
});
