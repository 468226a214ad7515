import { afterAll, beforeAll } from 'vitest';
import { serveOffice } from '../../../test/database/connector.ts';
import { describeDocuments } from '../../../test/documents/journey.ts';
import { databaseOf, librarySession } from '../../../test/documents/library.ts';
import { describeOnMySQL, useMySQL } from '../../../test/setup/mysql-database.ts';
import { connect } from '../database/drivers/mysql/client.ts';
import { MySQL } from '../database/drivers/mysql/mysql.ts';
import '../database/drivers/mysql/schema.ts';
import '../database/remote/register.ts';
import './register.ts';

describeOnMySQL('on MariaDB', () => {
  const place = useMySQL();
  describeDocuments(() => librarySession(MySQL, place.url));
});

describeOnMySQL('behind a connector', () => {
  const place = useMySQL();
  let end: () => void;
  beforeAll(() => {
    // Each session keeps its connection for a while.
    end = serveOffice(() => connect({ uri: place.url, connectionLimit: 100 }));
  });
  afterAll(() => end());
  describeDocuments(() => {
    const session = librarySession(MySQL);
    databaseOf(session).setRemoteConnector('office/library', 'key');
    return session;
  });
});
