/*
 * Measures how long a tap on the archive entry takes until the first events have been sent to the
 * page, and how many statements that costs. The process plays its own host: messages go in through
 * handleMessage, and all that the server sends back is gathered as text in one string, which the
 * waiting loop searches. The two module variables must be set before onStart is sent, because the
 * session class reads them while it starts.
 */
import { prove } from '../src/app/cloud/login.ts';
import { CVDB } from '../src/app/documents/registry.ts';
import { ClubSession } from '../src/app/session.ts';
import { setHost } from '../src/server/core/host.ts';
import { publish } from '../src/server/core/namespace.ts';
import { handleMessage } from '../src/server/core/process/start.ts';
import { state } from '../src/server/core/process/state.ts';
import { setSessionClass, type Session } from '../src/server/core/session/session.ts';
import type { RemElem } from '../src/server/core/ui/rem-elem.ts';
import type { Waiting } from '../src/shared/coroutine.ts';
import type { FromApp, ToApp } from '../src/shared/wire/parent-message.ts';
import { countStatements } from './database.ts';
import type { Figure } from './server-core.ts';

let open: () => Session;
let member: string;

class ReadersSession extends ClubSession {
  override *onStart(): Waiting<void> {
    // Brings over the database that the opened session holds, so that the member can be loaded
    // from it and countStatements finds it later.
    Object.assign(this.defaultInstance, open().defaultInstance);
    prove(this, member);
    this.Utente = yield* CVDB.Utente.loadByKey(this, member);
    this.main.push('Informazioni');
  }
}
publish('Bench.ReadersSession', ReadersSession);

/** So many rows show at first, of the twenty that are loaded. */
const rows = 10;

/** A member opens the archive of events, each of which had so many riders. */
export async function openArchive(sessions: () => Session, code: string, riders: number): Promise<Figure[]> {
  open = sessions;
  member = code;
  let seen = '';
  // Messages are kept as JSON text, since the wait for the rows only looks for a phrase in them.
  const send = (message: FromApp): void => void (seen += JSON.stringify(message));
  setHost({ mode: 'process', send, exit() {}, install() {} });
  const place = { appid: 'club', url: 'http://bench', name: 'club', online: true, path: '/club' };
  handleMessage({ type: 'initApp', sender: 'master', publicUrl: '', ...place });
  setSessionClass(ReadersSession);
  const tell = (...content: object[]): void =>
    handleMessage({ type: 'appmsg', sid: 'reader', cid: 'page', content } as ToApp);
  // Each pass gives way through setImmediate, so that the database's answers can be handled
  // between two looks. A plain loop would block them until the ten seconds are over.
  const until = async (isThere: () => boolean): Promise<void> => {
    const end = performance.now() + 10_000;
    while (!isThere()) {
      if (performance.now() > end) throw new Error('The archive does not open');
      await new Promise((done) => setImmediate(done));
    }
  };
  tell({ id: 'onStart', content: { language: 'it-IT' } }, { id: 'defineStyle' });
  const session = (): ClubSession | undefined => state.sessionMap['reader'] as ClubSession | undefined;
  await until(() => session()?.main.getActivePage()?.className === 'Informazioni');

  const { main } = session()!;
  const all: RemElem[] = [];
  for (const element of main.elements) (element as RemElem).allElements(all);
  const entry = all.find((item) => item.name === 'Storia' && item.class === 'IonItem')!;
  main.showMenu();
  // Counting and timing begin here, so that the login and the first page stay out of both figures.
  const statements = countStatements(session()!);
  const start = performance.now();
  tell({ obj: entry.id, id: 'onClick' });
  // Splitting gives one part more than there are matches: ten rows with "20 bikers" make eleven
  // parts, and 11 > 10 ends the wait.
  await until(() => seen.split(`${riders} bikers`).length > rows);
  const what = `the archive opens with events of ${riders} riders each`;
  return [
    { what, measured: performance.now() - start, limit: 400, unit: 'ms' },
    { what, measured: statements(), limit: 10, unit: 'statements' },
  ];
}
