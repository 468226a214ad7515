import { setHost } from '../../src/server/core/host.ts';
import { publish } from '../../src/server/core/namespace.ts';
import { startServerApp } from '../../src/server/core/process/start.ts';
import { state } from '../../src/server/core/process/state.ts';
import { Session, setSessionClass } from '../../src/server/core/session/session.ts';
import type { Database } from '../../src/server/database/database.ts';
import { MySQL } from '../../src/server/database/drivers/mysql/mysql.ts';
import '../../src/server/database/drivers/mysql/schema.ts';
import { Postgres } from '../../src/server/database/drivers/postgres/postgres.ts';
import '../../src/server/database/drivers/postgres/schema.ts';
import { SQLite } from '../../src/server/database/drivers/sqlite/sqlite.ts';
import type { DatabaseSession } from '../../src/server/database/model/session.ts';
import '../../src/server/device/register.ts';
import '../../src/server/documents/register.ts';
import type { DocumentClass } from '../../src/server/documents/types.ts';
import { keepFilesOnDisk } from '../../src/server/fs/node/process.ts';
import { WebApiService } from '../../src/server/web-api/service/service.ts';
import '../../src/server/web-api/register.ts';
import { run, settled, type Resumer, type Waiting } from '../../src/shared/coroutine.ts';
import type { RequestInfo } from '../../src/shared/wire/request-info.ts';
import { Inlet } from '../../src/shared/outlet.ts';
import type { ToApp } from '../../src/shared/wire/parent-message.ts';
import { Autore, Copia, Lettore, Libro, schema } from '../documents/library.ts';
import { keepDatabasesInMemory } from '../setup/sqlite-engine.ts';
import { outcome } from '../setup/waiting.ts';

/** The tests' library as an app process behind the host. Other programs may change its authors and books. */

/** The address of a PostgreSQL database; without one the library is in memory. */
const address = process.env['LIBRARY_DATABASE'];

const driver: typeof Database = address?.startsWith('mysql') ? MySQL : address ? Postgres : SQLite;
class DBLibrary extends driver {
  constructor(app?: DatabaseSession) {
    super(app);
    this.schema = schema;
    if (address) this.setOptions(address);
    this.createDb = function* () {};
  }
}
publish('DBLibrary', DBLibrary);

const open = { services: ['webAPI'], webApiReadAllowed: true };
const writable = { ...open, webApiWriteAllowed: true };
const declare = (one: DocumentClass, fields: object) => Object.assign(one.schema, fields);
declare(Autore, { ...writable, webApiMethodsAllowed: ['firma', 'quanti', 'ristampa'] });
declare(Libro, writable);
declare(Lettore, writable);
declare(Copia, { webApiReadAllowed: true }); // without the service that says nothing

Object.assign(Autore.prototype, {
  firma: Object.assign(
    function (this: Autore, saluto: string, quando?: Date) {
      return saluto ? `${saluto}, ${this.Nome} ${quando?.getUTCFullYear() ?? ''}`.trim() : null;
    },
    {
      md: {
        arguments: [
          { name: 'saluto', dataType: 'vc' },
          { name: 'quando', dataType: 'da' },
        ],
        returnType: 'vc',
      },
    },
  ),
});
Object.assign(Autore, {
  /** Doubles the books so many times. */
  ristampa: Object.assign(
    function* (app: Session, volte: number): Waiting<void> {
      const db = app.getDefaultInstance('DBLibrary') as DBLibrary;
      const copy = 'insert into Libri (IDAutore, Titolo, Prezzo) select IDAutore, Titolo, Prezzo from Libri';
      for (let i = 0; i < volte; i++) yield* db.runSQL(copy, false);
    },
    { md: { arguments: [{ name: 'volte', dataType: 'i' }] } },
  ),
  quanti: Object.assign(
    (app: Session, nome: string | undefined, done: Resumer<number>) => {
      if (nome === 'guasto') done(null, new Error('Out of order'));
      else {
        const found = Autore.loadCollection(app, nome ? { Nome: nome } : null);
        run(found, (list, error) => done(list?.length ?? null, error));
      }
    },
    { md: { arguments: [{ name: 'nome', dataType: 'vc' }], returnType: 'i', async: true } },
  ),
});

/** Readers have a service of their own. */
class ReadersService extends WebApiService {
  override *onNewRequest({ headers }: RequestInfo): Waiting<void> {
    yield* this.app.sleep(0);
    if (headers?.['x-card'] === 'lost') throw new Error('This card is lost');
  }
}
publish('Library.ReadersService', ReadersService);
Lettore.webApiService = ReadersService;

let ready: Promise<void> | undefined;
async function prepare(app: Session): Promise<void> {
  await keepDatabasesInMemory();
  await outcome((app.getDefaultInstance('DBLibrary') as DBLibrary).updateSchema());
}

class LibrarySession extends Session {
  override *onCommand(_request: RequestInfo): Waiting<void> {
    yield* settled((ready ??= prepare(this)));
    this.locale.timeZone = 'Europe/Rome';
  }
}
publish('LibrarySession', LibrarySession);

const inlet = new Inlet<ToApp>();
console.log = console.warn = () => {}; // what goes wrong is in the answers
setHost({
  mode: 'process',
  send: (message) => void process.send?.(message),
  exit: (code) => process.exit(code),
  install({ message, disconnect, exception }) {
    process.on('message', (sent) => {
      const received = inlet.receive(sent as ToApp | string);
      if (received) message(received);
    });
    process.on('disconnect', disconnect);
    process.on('uncaughtException', exception);
    process.on('unhandledRejection', exception);
  },
});
keepFilesOnDisk();
startServerApp();
setSessionClass(LibrarySession);
state.info = { id: 'library' };
