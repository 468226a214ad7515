import { beforeAll } from 'vitest';
import { prove } from '../../src/app/cloud/login.ts';
import type { Iscrizione } from '../../src/app/documents/iscrizione.ts';
import { CVDB } from '../../src/app/documents/registry.ts';
import type { Utente } from '../../src/app/documents/utente.ts';
import type { ClubSession } from '../../src/app/session.ts';
import { connectToCloud } from '../../src/app/session/link.ts';
import type { Session } from '../../src/server/core/session/session.ts';
import type { Sync } from '../../src/server/sync/sync.ts';
import { outcome } from '../setup/waiting.ts';
import { plugIn } from './phone.ts';
import { store, type TestClub } from './session.ts';

const names = ['ada', 'bruno', 'carla'] as const;

/** Three members, of whom ada is staff. Gives what logs one of them in, each time in a browser's session of its own. */
export function usePeople(club: TestClub): (name: (typeof names)[number]) => Promise<Utente> {
  const codes: Record<string, string> = {};
  beforeAll(async () => {
    for (const Nome of names) {
      const values = { Nome, Cognome: 'Rossi', NickName: Nome, Email: `${Nome}@example.org`, Password: '' };
      const Ruolo = Nome === 'ada' ? 'A' : 'G';
      codes[Nome] = (await store(club.open(), 'Utente', { ...values, Ruolo })).Codice;
    }
  });
  return async (name) => {
    const app = club.open();
    prove(app, codes[name]!);
    return (await outcome(CVDB.Utente.loadByKey(app, codes[name]!)))!;
  };
}

/** Logs one of them in on a session with screens. */
export function* loggedIn(app: Session, name: string): Generator<unknown, Utente, any> {
  const member = (yield* CVDB.Utente.loadByKey(app, { Email: `${name}@example.org` }))!;
  prove(app, member.Codice);
  return member;
}

/** The same on a phone. Its connection ends in place of the first answer to whatever it asks. */
export function* onPoorLine(app: ClubSession, club: TestClub, name: string): Generator<unknown, Utente, any> {
  const known = club.open();
  const member = yield* loggedIn(known, name);
  const token = yield* CVDB.Accesso.creaTokenAccesso(known, member);
  Object.assign(app.cookies, { cvrem: member.Email, cvrpw: token });
  app.offline = true;
  plugIn(app, { cloud: () => club.open(), losesAnswersTo: /remote/ });
  connectToCloud(app);
  (app.sync as Sync).dataStore = undefined; // it has nothing to send later
  return (yield* CVDB.Utente.loadByKey(app, member.Codice))!;
}

/** An application for the membership of a year, as somebody might forge it. */
export const application = (IDUtente: string, AnnoIscrizione: number): Partial<Iscrizione> => ({
  ...{ IDUtente, AnnoIscrizione, DataCompilazione: new Date(0), Maggiorenne: true, Professione: 'Fabbro' },
  ...{ Nome: 'Bruno', Cognome: 'Rossi', LuogoNascita: 'Lodi', DataNascita: new Date(0), Email: 'b@x.it' },
  ...{ CittaResidenza: 'Lodi', ProvinciaResidenza: 'LO', ViaResidenza: 'Via Po', NumeroViaResidenza: '1' },
  ...{ Telefono: '0', CodiceFiscale: 'X'.repeat(16) },
  Presenza: 'QZ',
  Stato: 'F',
  Pagato: true,
});

/** The types of the memos about something, in order. */
export async function memosAbout(club: TestClub, IDCodice: string): Promise<string> {
  const memos = await outcome(CVDB.Bacheca.loadCollection(club.open(), { IDCodice }));
  const types = memos.getLoopCollection().map(({ Tipo }) => Tipo!);
  return types.toSorted().join('');
}
