import { describeDocuments } from '../../../test/documents/journey.ts';
import { librarySession } from '../../../test/documents/library.ts';
import { useSQLite } from '../../../test/setup/sqlite.ts';
import { SQLite } from '../database/drivers/sqlite/sqlite.ts';
import '../database/drivers/sqlite/schema.ts';
import './register.ts';

useSQLite();
describeDocuments(() => librarySession(SQLite));
