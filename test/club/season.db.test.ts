import { beforeAll, expect, test, vi } from 'vitest';
import { CVDB } from '../../src/app/documents/registry.ts';
import type { PushMessage } from '../../src/server/device/cloud.ts';
import { outcome } from '../setup/waiting.ts';
import { usePeople } from './people.ts';
import { phoneOf } from './phone.ts';
import { create, store, useClub } from './session.ts';

/** Dora's first season: what she and the staff do on their phones, and what the club hears of it. */

const club = useClub();
const logIn = usePeople(club);
const pushed: string[] = [];

beforeAll(() => {
  vi.spyOn(CVDB.Utils, 'InviaNotifica').mockImplementation((_, { badge, body }: PushMessage, phone) => {
    pushed.push(`${String(phone)} ${badge}: ${body}`);
  });
  vi.spyOn(CVDB.Utils, 'registraToken').mockImplementation(function* () {
    return (yield* [], 'gcm-dora');
  });
});

/** What has come of the last step: the types of its memos, its pushes and its mails. */
let known = 0;
async function news(): Promise<[memos: string, pushes: string[], mails: string[]]> {
  const memos = await outcome(CVDB.Bacheca.loadCollection(club.open(), {}, { orderBy: 'DataOra' }));
  const types = memos.getLoopCollection().map(({ Tipo }) => Tipo!);
  const [fresh] = [types.slice(known).toSorted().join(''), (known = types.length)];
  const subjects = club.mails().map((mail) => /^Subject: (.*)$/m.exec(mail)![1]!);
  return [fresh, pushed.splice(0).toSorted(), subjects];
}

test('a season, from the sign-up to the first ride', async () => {
  const ada = await logIn('ada');
  await store(ada.app!, 'Dispositivo', { IDUtente: ada.Codice, TokenNotifiche: 'apn-ada' });
  const staff = phoneOf(ada.app!);

  const [Email, Password] = ['dora@example.org', 'segreto1'];
  const name = { Nome: 'Dora', Cognome: 'Neri', NickName: 'Dora' };
  const visitor = create(phoneOf(club.open()), 'Utente', { ...name, Email, Password });
  expect(await outcome(visitor.save())).toBe(true);
  expect(await news()).toEqual(['U', [], ['Benvenuto in Brezzalta ASD']]);
  const phone = phoneOf(club.open());
  const dora = (await outcome(CVDB.Utente.loadByCredentials(phone, Email, Password)))!;
  await outcome(dora.setToken());

  const event = create(staff, 'Evento', {
    ...{ IDUtente: ada.Codice, Titolo: 'Giro del lago', TipoAttivita: 'mtb', TerzoTempo: true },
    ...{ DaData: new Date('2030-06-01T12:00Z'), InviaNotifica: true },
  });
  expect(await outcome(event.save())).toBe(true);
  expect(await news()).toEqual(['E', ['gcm-dora 1: Giro del lago - 01/06/2030'], []]);

  const there = (await outcome(CVDB.Evento.loadByKey(phone, event.Codice, { childLevel: 1 })))!;
  expect(await outcome(dora.partecipaEvento(there, true, 2, 'Ezio', false, false))).toBe('OK');
  const atTable = "Dora  partecipa al terzo tempo dell'evento: Giro del lago";
  expect(await news()).toEqual(['PT', [`apn-ada 1: ${atTable}`, `gcm-dora 2: ${atTable}`], []]);

  const item = create(staff, 'Merchandising', {
    ...{ IDUtente: ada.Codice, NomeProdotto: 'Borraccia', Descrizione: 'Borraccia', Stato: 'D' },
    ...{ Prezzo: 8.5, NumeroPezzi: 3, Prenotabile: true },
  });
  expect(await outcome(item.save())).toBe(true);
  expect(await news()).toEqual(['M', ['gcm-dora 3: ada ha inserito un nuovo gadget: Borraccia'], []]);

  const booking = create(phone, 'Prenotazione', {
    ...{ IDMerchandising: item.Codice, IDUtente: dora.Codice, Quantita: 2, Taglia: 'Unica' },
  });
  vi.spyOn(CVDB.Prenotazione.prototype, 'mailDisponibile').mockImplementationOnce(() => {
    throw new Error('No mail today');
  });
  expect(await outcome(booking.save())).toBe(false);
  expect(await news()).toEqual(['', [], []]);
  expect(await outcome(booking.save())).toBe(true);
  const [memos, pushes, mails] = await news();
  expect([memos, pushes.length, mails]).toEqual(['R', 1, ['Nuovo ordine']]);

  const handed = (await outcome(CVDB.Prenotazione.loadByKey(staff, booking.Codice)))!;
  Object.assign(handed, { Stato: 'C', IDUtenteConsegna: ada.Codice, DataConsegna: new Date() });
  expect(await outcome(handed.save())).toBe(true);
  expect(await news()).toEqual(['', [], []]);

  const members = await outcome(CVDB.Utente.loadCollection(staff, { Codice: dora.Codice }));
  members.getLoopCollection()[0]!.Partecipa = true;
  expect(await outcome(event.setPartecipanti(members))).toBe(true);
  await outcome(event.creaMemoConcludi(ada.Codice));
  expect(await news()).toEqual(['C', ["gcm-dora 4: ada ha concluso l'evento: Giro del lago"], []]);
  const rider = await outcome(CVDB.Utente.loadByKey(club.open(), dora.Codice));
  expect(rider).toMatchObject({ NumGiri: 1, Badge: 4 });
});
