/*
 * Measures the club's documents on a real database without a browser: two rushes of members at the
 * same moment, a list of events and the archive. The schema comes first, then fill stores members
 * and events, and the measurements use these rows in turn. Both rushes check the stored rows once
 * the clock has stopped and throw if the numbers are off, so a time is only reported for a right
 * outcome.
 */
import '../src/app/register.ts';
import '../src/app/cloud/register.ts';
import { prove } from '../src/app/cloud/login.ts';
import type { Evento } from '../src/app/documents/evento.ts';
import { CVDB, type DocumentName } from '../src/app/documents/registry.ts';
import type { Utente } from '../src/app/documents/utente.ts';
import { clubDatabase } from '../src/app/schema/db-corvalle.ts';
import { loadParticipants } from '../src/app/services/participants.ts';
import { Session } from '../src/server/core/session/session.ts';
import { Postgres } from '../src/server/database/drivers/postgres/postgres.ts';
import '../src/server/database/drivers/postgres/schema.ts';
import '../src/server/datamap/register.ts';
import '../src/server/device/register.ts';
import '../src/server/documents/register.ts';
import '../src/server/services/register.ts';
import { openArchive } from './archive.ts';
import { countStatements, databaseOf, outcome, withDatabase } from './database.ts';
import type { Figure } from './server-core.ts';

const members = 200;
const events = 30;
const riders = 20;
const customers = 50;
const pieces = 30;

const ClubDatabase = clubDatabase(Postgres);

/** Opens sessions of browsers, each with its own connection. */
const sessionsOf = (address: string) => (): Session => {
  const session = new Session('bench');
  const db = new ClubDatabase(session as never);
  db.setOptions(address);
  // This is the name under which databaseOf looks for the database.
  session.defaultInstance['DBCorvalle'] = db;
  return session;
};
/** Inserts a row as it stands: none of the hooks of a save run. */
async function store<N extends DocumentName>(app: Session, name: N, values: object): Promise<string> {
  const doc = new CVDB[name](app);
  doc.inserted = true;
  Object.assign(doc, values);
  // Runs the bare insert instead of save. The key is then read from the document itself, not from
  // the database.
  await outcome(databaseOf(app).execute({ qry: doc.getInsertQuery()! }));
  return doc.getProp('Codice') as string;
}

async function fill(app: Session): Promise<{ codes: string[]; event: string }> {
  const codes: string[] = [];
  for (let i = 0; i < members; i++) {
    const name = { Nome: 'Ada', Cognome: 'Rossi', NickName: `ada${i}`, Email: `ada${i}@example.org` };
    // The first ten want to be notified, and the same ten get a device below.
    codes.push(await store(app, 'Utente', { ...name, Password: '', Ruolo: 'G', NotifPartecipa: i < 10 }));
  }
  for (const IDUtente of codes.slice(0, 10))
    await store(app, 'Dispositivo', { IDUtente, TokenNotifiche: 'x' });
  const [IDUtente] = codes;
  const values = { IDUtente, Titolo: 'Giro del lago', TipoAttivita: 'mtb' };
  // All thirty days lie in May, before the event that is added last. With more than 31 events the
  // date would no longer exist.
  for (let day = 1; day <= events; day++) {
    const date = `2024-05-${day}`;
    const IDEvento = await store(app, 'Evento', { ...values, DaData: date, AData: date });
    // Shifts the riders by one for each day: day 1 takes the members at 1 to 20, day 30 those at
    // 30 to 49. There must be at least events + riders members, or the last events get too few and
    // listEvents throws.
    for (const rider of codes.slice(day, day + riders)) {
      await store(app, 'Partecipante', { IDEvento, IDUtente: rider });
    }
  }
  // The event of 1 June starts without participants; joinAll fills it.
  return { codes, event: await store(app, 'Evento', { ...values, DaData: '2024-06-01' }) };
}

/** Milliseconds until the last of the members who join at the same moment has an answer. */
async function joinAll(open: () => Session, codes: string[], event: string): Promise<number> {
  const ready: [Utente, Evento][] = [];
  for (const code of codes) {
    // Each member has a session of their own, and member and event are loaded before the clock
    // starts, so that only the joining is timed.
    const app = open();
    prove(app, code);
    const loaded = [CVDB.Utente.loadByKey(app, code), CVDB.Evento.loadByKey(app, event)] as const;
    ready.push([(await outcome(loaded[0]))!, (await outcome(loaded[1]))!]);
  }
  const start = performance.now();
  const answers = await Promise.all(
    ready.map(([member, there]) => outcome(member.partecipaEvento(there, false, null, null, false, false))),
  );
  const time = performance.now() - start;
  // A new session reads the result back, apart from the documents that the members worked on.
  const app = open();
  const joined = await outcome(CVDB.Partecipante.loadCollection(app, { IDEvento: event }));
  const memos = await outcome(CVDB.Bacheca.loadCollection(app, { IDCodice: event }));
  // Tells a member stored twice from two members: 200 rows with 199 different members would mean
  // one double and one missing.
  const different = new Set(joined.getLoopCollection().map(({ IDUtente }) => IDUtente));
  const counts = [
    answers.filter((answer) => answer === 'OK').length,
    joined.length,
    different.size,
    memos.length,
  ];
  // With 200 members, the answers "OK", the rows, the different members and the memos must each
  // number 200.
  if (counts.some((count) => count !== codes.length))
    throw new Error(`Joined, stored, memos: ${counts.join()}`);
  return time;
}

/** Milliseconds until the last of the members who want a piece of the same item at the same moment has an answer. */
async function bookAll(open: () => Session, codes: string[]): Promise<number> {
  const [IDUtente] = codes;
  // One that lies neither ready nor has to be ordered: no letters go out.
  const item = { NomeProdotto: 'Felpa', Prezzo: 45, NumeroPezzi: pieces, Disponibilita: pieces };
  const Codice = await store(open(), 'Merchandising', { ...item, IDUtente, Prenotabile: true });
  // Fifty bookings meet thirty pieces, so twenty of them have to be turned down.
  const bookings = codes.slice(0, customers).map((code) => {
    const app = open();
    prove(app, code);
    const booking = new CVDB.Prenotazione(app);
    booking.inserted = true;
    return Object.assign(booking, { IDMerchandising: Codice, IDUtente: code, Quantita: 1, Taglia: 'M' });
  });
  const start = performance.now();
  // A booking that is refused counts by its false result. One that throws would reject the whole
  // measurement.
  const answers = await Promise.all(bookings.map((booking) => outcome(booking.save())));
  const time = performance.now() - start;
  const app = open();
  const stored = await outcome(CVDB.Prenotazione.loadCollection(app, { IDMerchandising: Codice }));
  const counted = await outcome(CVDB.Merchandising.loadByKey(app, { Codice }));
  const counts = [
    answers.filter(Boolean).length,
    stored.length,
    counted?.Prenotazioni,
    counted?.Disponibilita,
  ];
  // Thirty promised, thirty stored, thirty counted on the item and none left. If the item were not
  // found, its two numbers would be empty in the text and the comparison would fail.
  if (counts.join() !== [pieces, pieces, pieces, 0].join()) {
    throw new Error(`Promised, stored, counted, left: ${counts.join()}`);
  }
  return time;
}

/** The statements that a list of events with those who take part needs. */
async function listEvents(app: Session): Promise<number> {
  // The counter is set before the list is loaded, so it covers both the events and their
  // participants.
  const statements = countStatements(app);
  // The condition leaves out the event of 1 June, which has another number of participants by now.
  const list = await outcome(CVDB.Evento.loadCollection(app, { DaData: '<2024-06-01' }, { useQBE: true }));
  await outcome(loadParticipants(app, list.getLoopCollection()));
  const complete = list.getLoopCollection().every(({ Partecipanti }) => Partecipanti.length === riders);
  if (list.length !== events || !complete) throw new Error('The list of events is not complete');
  // One statement for each of the thirty events would already go far beyond the limit of 8.
  return statements();
}

export const measureClub = (): Promise<Figure[]> =>
  withDatabase(async (address) => {
    const open = sessionsOf(address);
    const db = databaseOf(open());
    // withDatabase has already created the database, so this step of updateSchema is replaced by
    // one that does nothing.
    db.createDb = function* () {};
    await outcome(db.updateSchema());
    const { codes, event } = await fill(open());
    // The entries are awaited in the order they stand in, so each is timed alone, and the archive
    // is opened last by the first member, who also owns the events.
    return [
      {
        what: `${members} members join one event at the same moment`,
        measured: await joinAll(open, codes, event),
        limit: 5000,
        unit: 'ms',
      },
      {
        what: `${customers} members book the last ${pieces} pieces at the same moment`,
        measured: await bookAll(open, codes),
        limit: 3000,
        unit: 'ms',
      },
      {
        what: `a list of ${events} events with ${riders} participants each`,
        measured: await listEvents(open()),
        limit: 8,
        unit: 'statements',
      },
      ...(await openArchive(open, codes[0]!, riders)),
    ];
  });
