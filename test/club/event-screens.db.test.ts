import { beforeEach, expect, test, vi } from 'vitest';
import { prove } from '../../src/app/cloud/login.ts';
import type { Evento } from '../../src/app/documents/evento.ts';
import { CVDB } from '../../src/app/documents/registry.ts';
import type { AccontiBikers } from '../../src/app/screens/deposits/acconti-bikers.ts';
import type { AccontiElenco } from '../../src/app/screens/deposits/acconti-elenco.ts';
import type { AccontiGestione } from '../../src/app/screens/deposits/acconti-gestione.ts';
import type { EventoDettaglio } from '../../src/app/screens/events/evento-dettaglio.ts';
import type { EventoGestione } from '../../src/app/screens/events/evento-gestione.ts';
import type { EventoPartecipa } from '../../src/app/screens/events/evento-partecipa.ts';
import { ClubSession } from '../../src/app/session.ts';
import { publish } from '../../src/server/core/namespace.ts';
import { setSessionClass } from '../../src/server/core/session/session.ts';
import type { View } from '../../src/server/core/ui/view.ts';
import type { Waiting } from '../../src/shared/coroutine.ts';
import { FakeClient, startProcess } from '../setup/session.ts';
import { outcome } from '../setup/waiting.ts';
import { memosAbout, usePeople } from './people.ts';
import { databaseOf, store, useClub } from './session.ts';

const club = useClub();
usePeople(club);

let client: FakeClient;
let app: ClubSession;
let who = 'ada';

class PeoplesSession extends ClubSession {
  override *onStart(): Waiting<void> {
    this.defaultInstance['DBCorvalle'] = databaseOf(club.open());
    const [member] = (yield* CVDB.Utente.loadCollection(this, { Nome: who })).rows;
    prove(this, member!.Codice);
    member!.AccettaInformativa = true; // or Home would ask
    Object.assign(this, { Utente: member, TabAttivoHome: 1 });
    this.main.push('Home');
  }
}
publish('Test.PeoplesSession', PeoplesSession);

beforeEach(() => {
  startProcess();
  setSessionClass(PeoplesSession);
});

const enter = async (name: string): Promise<void> => {
  who = name;
  client = new FakeClient();
  await client.start();
  app = client.session as ClubSession;
  await topIs('Home');
};

/** Waits for the screen on top. */
async function topIs<V extends View>(name: string): Promise<V> {
  await vi.waitFor(() => expect(app.main.getActivePage()?.className).toBe(name), 3000);
  return app.main.getActivePage() as V;
}
const press = ({ id: obj }: { id: string }): Promise<unknown> => client.send({ obj, id: 'onClick' });
const type = ({ id: obj }: { id: string }, value: unknown, name = 'value'): Promise<unknown> =>
  client.send({ obj, id: 'chgProp', content: { name, value } });
/** Waits for a question or a message, and answers it. */
async function answer(res: number): Promise<void> {
  await vi.waitFor(() => expect(Object.keys(app.popupBoxCallback)).toHaveLength(1), 3000);
  await client.send({ id: 'popupBoxReturn', content: { cbId: Object.keys(app.popupBoxCallback)[0], res } });
}

const events = async (): Promise<Evento[]> =>
  (await outcome(CVDB.Evento.loadCollection(club.open(), {}, { orderBy: 'DaData' }))).getLoopCollection();

async function detailOf(Codice: string): Promise<EventoDettaglio> {
  const doEv = (await outcome(CVDB.Evento.loadByKey(app, { Codice })))!;
  app.main.push('EventoDettaglio', { doEv, storia: false });
  const detail = await topIs<EventoDettaglio>('EventoDettaglio');
  await vi.waitFor(() => expect(detail.IonCard.visible).toBe(true), 3000);
  return detail;
}

test('staff announce an event, change it and make another one of it; a member joins, changes the mind, and leaves', async () => {
  const TipoAttivita = (await store(club.open(), 'TipoAttivita', { Titolo: 'Enduro', Ordine: 1 })).Codice;
  await enter('ada');
  app.main.push('EventoGestione');
  let form = await topIs<EventoGestione>('EventoGestione');
  await press(form.btnSalva);
  await answer(0);
  for (const [field, value] of [
    [form.sltTipoAttivita, TipoAttivita],
    [form.fldLocation, 'B'],
    [form.fldDaData, '2099-05-11T10:00:00+02:00'],
    [form.fldTitolo, 'Giro del lago'],
    [form.fldDescrizione, 'Con la fontana'],
    [form.fldPosti, 5],
    [form.fldOraRitrovo, '2099-05-11T09:00:00+02:00'],
  ] as const) {
    await type(field, value);
  }
  form.dmEvento.document!.LuogoRitrovo = 'Lido'; // as the map does
  for (const toggle of [form.IonToggle, form.IonToggleNotif]) await type(toggle, true, 'checked');
  await client.send({ obj: form.IonToggle.id, id: 'onChange' });
  expect(form.cntTerzoTempo.visible).toBe(true);
  form.dmEvento.document!.LuogoTT = 'Via Roma 1';
  await type(form.fldNomeLuogoTT, 'Trattoria');
  await type(form.fldOraTT, '2099-05-11T13:00:00+02:00');
  await type(form.fldDataScadenza, '2099-05-10T13:00:00+02:00');
  await press(form.btnSalva);
  await topIs('Home');
  const [first] = await events();
  expect(first).toMatchObject({ Titolo: 'Giro del lago', Stato: 'I', PostiDisponibili: 5 });
  expect(await memosAbout(club, first!.Codice)).toBe('E');

  let detail = await detailOf(first!.Codice);
  await press(detail.btnEdit);
  form = await topIs<EventoGestione>('EventoGestione');
  await type(form.fldTitolo, 'Giro dei due laghi');
  await press(form.btnSalva);
  await topIs('EventoDettaglio');
  await vi.waitFor(() => expect(detail.Title.innerText).toBe('Giro dei due laghi'), 3000);
  await press(detail.btnEdit);
  form = await topIs<EventoGestione>('EventoGestione');
  await type(form.fldTitolo, 'Un altro giro');
  await press(form.btnDuplica);
  await answer(1);
  await press(form.btnSalva);
  await answer(0); // it has no day yet
  await type(form.fldDaData, '2099-05-18T10:00:00+02:00');
  await press(form.btnSalva);
  await topIs('Home');
  expect((await events()).map(({ Titolo }) => Titolo)).toEqual(['Giro dei due laghi', 'Un altro giro']);
  expect(await memosAbout(club, first!.Codice)).toBe('E');

  detail = await detailOf((await events())[1]!.Codice);
  await press(detail.btnElimina);
  await answer(1);
  await topIs('Home');
  expect(await events()).toHaveLength(1);

  await enter('bruno');
  const places = async (): Promise<unknown[]> => {
    const found = await outcome(CVDB.Partecipante.loadCollection(club.open(), {}, { orderBy: 'Tipo' }));
    return found.getLoopCollection().map(({ Tipo, NumeroTT }) => [Tipo, NumeroTT]);
  };
  const choose = async (ride: boolean, meal: boolean): Promise<void> => {
    const choice = await topIs<EventoPartecipa>('EventoPartecipa');
    await vi.waitFor(() => expect(choice.btnPartecipa.disabled).toBe(false), 3000);
    await type(choice.IonToggleEvento, ride, 'checked');
    await type(choice.IonToggleTT, meal, 'checked');
    await press(choice.TerzoTempo);
    if (meal) await type(choice.fldPartecipantiTT, 3);
    await press(choice.btnPartecipa);
    await topIs('Home');
  };
  detail = await detailOf(first!.Codice);
  expect([detail.btnPartecipa.label, detail.btnElimina.visible]).toEqual(['Parteciperò', false]);
  await press(detail.btnPartecipa);
  await choose(true, true);
  expect(await places()).toEqual([
    ['E', null],
    ['T', 3],
  ]);
  app.main.push('EventoPartecipa', { doEv: first, partecipa: true });
  await choose(false, true);
  expect(await places()).toEqual([['T', 3]]);
  detail = await detailOf(first!.Codice);
  await press(detail.btnPartecipa);
  await choose(true, false);
  expect(await places()).toEqual([['E', null]]);
  detail = await detailOf(first!.Codice);
  expect(detail.btnPartecipa.label).toBe('Partecipo');
  await press(detail.btnPartecipa);
  await answer(1);
  await vi.waitFor(() => expect(detail.btnPartecipa.label).toBe('Parteciperò'), 3000);
  expect(detail.TitoloPartecipanti.innerText).toBe('Partecipanti (0)');
  expect(await places()).toEqual([]);
}, 30_000);

test('staff see what was paid for an event, and correct the newest of two deposits', async () => {
  await enter('ada');
  const [ada, bruno, carla] = (
    await outcome(CVDB.Utente.loadCollection(club.open(), {}, { orderBy: 'Nome' }))
  ).getLoopCollection();
  const values = {
    IDUtente: ada!.Codice,
    Tipo: 'G',
    Stato: 'I',
    TipoAttivita: 'mtb',
    Titolo: 'Alpi',
  } as const;
  const event = await store(club.open(), 'Evento', { ...values, DaData: new Date(), Prenotabile: true });
  const own = { IDEvento: event.Codice, IDUtente: bruno!.Codice };
  await store(club.open(), 'Partecipante', own);
  for (const [IDUtente, Importo, day] of [
    [bruno!.Codice, 10.1, '2024-05-11'],
    [carla!.Codice, 20.2, '2024-05-10'],
    [bruno!.Codice, null, '2024-05-09'],
  ] as const) {
    const deposit = { ...own, IDUtente, Importo, IDAdmin: ada!.Codice, DataOra: new Date(day) };
    await store(club.open(), 'Acconto', deposit);
  }
  const detail = await detailOf(event.Codice);
  detail.btnAcconti.visible = true; // no member gets to see it
  await press(detail.btnAcconti);
  const bikers = await topIs<AccontiBikers>('AccontiBikers');
  expect(bikers.IonTitle.innerText).toBe('Bikers (1) - Tot. 30.3 €');
  const tile = (): AccontiBikers['Template'] => bikers.dmUtente.rows[0]!.element as never;
  await vi.waitFor(() => expect(tile().Quota.innerText).toBe('10.1 €'), 3000);
  await press(tile());
  const form = await topIs<AccontiGestione>('AccontiGestione');
  expect(form.dmAcconto.document!.Importo).toBe(10.1);
  await type(form.fldImporto, 25.5);
  await press(form.btnSalva);
  await topIs('AccontiBikers');
  await vi.waitFor(() => expect(tile().Quota.innerText).toBe('25.5 €'), 3000);
  await vi.waitFor(() => expect(bikers.IonTitle.innerText).toBe('Bikers (1) - Tot. 45.7 €'), 3000);
  await press(bikers.btnElenco);
  const list = await topIs<AccontiElenco>('AccontiElenco');
  const lines = (): string[] =>
    list.dmAcconti.rows.map((row) => {
      const { IonLabel1, Badge1 } = row!.element as unknown as AccontiElenco['ItemAcconti'];
      return `${IonLabel1.DataAcconto.innerText} ${IonLabel1.nickUtente.innerText} ${Badge1.innerText}`;
    });
  await vi.waitFor(
    () =>
      expect(lines()).toEqual(['11/05/2024 bruno 25.5', '10/05/2024 carla 20.2', '09/05/2024 bruno null']),
    3000,
  );
});
