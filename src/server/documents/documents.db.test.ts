import { describeDocuments } from '../../../test/documents/journey.ts';
import { librarySession } from '../../../test/documents/library.ts';
import { useDatabase } from '../../../test/setup/database.ts';
import { Postgres } from '../database/drivers/postgres/postgres.ts';
import '../database/drivers/postgres/schema.ts';
import './register.ts';

const place = useDatabase();
describeDocuments(() => librarySession(Postgres, place.url));
