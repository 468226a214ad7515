import { beforeAll, expect, test, vi } from 'vitest';
import type { Evento } from '../../src/app/documents/evento.ts';
import { CVDB } from '../../src/app/documents/registry.ts';
import type { EventoDettaglio } from '../../src/app/screens/events/evento-dettaglio.ts';
import type { Partecipanti } from '../../src/app/screens/rides/partecipanti.ts';
import type { GiriList } from '../../src/app/screens/rides/giri-list.ts';
import type { GiroDettaglio } from '../../src/app/screens/rides/giro-dettaglio.ts';
import type { GiroGestione } from '../../src/app/screens/rides/giro-gestione.ts';
import type { SelezionaGiro } from '../../src/app/screens/rides/seleziona-giro.ts';
import type { Storia } from '../../src/app/screens/rides/storia.ts';
import { ClubSession } from '../../src/app/session.ts';
import { publish } from '../../src/server/core/namespace.ts';
import { setSessionClass } from '../../src/server/core/session/session.ts';
import type { RemElem } from '../../src/server/core/ui/rem-elem.ts';
import type { Waiting } from '../../src/shared/coroutine.ts';
import { startProcess } from '../setup/session.ts';
import { outcome } from '../setup/waiting.ts';
import { memosAbout, onPoorLine, usePeople } from './people.ts';
import { store, useClub } from './session.ts';
import { ClubUser } from './user.ts';

/** Staff look after the catalogue and end the club's events; members read what has been. */

const club = useClub();
const logIn = usePeople(club);

class StaffSession extends ClubSession {
  override *onStart(): Waiting<void> {
    this.locale.timeZone = 'Europe/Rome';
    this.Utente = yield* onPoorLine(this, club, 'ada');
    this.main.push('Informazioni'); // something to come back to
  }
}
publish('Test.StaffSession', StaffSession);

const user = new ClubUser();
beforeAll(async () => {
  startProcess();
  setSessionClass(StaffSession);
  await user.start();
  await user.top('Informazioni');
});

const day = 86_400_000;
const announce = async (Titolo: string, inDays: number, more: Partial<Evento> = {}): Promise<Evento> => {
  const { Codice: IDUtente } = await logIn('ada');
  const DaData = new Date(Date.now() + inDays * day);
  const values = {
    IDUtente,
    Titolo,
    DaData,
    AData: DaData,
    Tipo: 'G',
    Stato: 'I',
    TipoAttivita: 'mtb',
  } as const;
  return await store(club.open(), 'Evento', { ...values, Prenotabile: true, ...more });
};
const stored = async ({ Codice }: Evento): Promise<Evento> =>
  (await outcome(CVDB.Evento.loadByKey(club.open(), { Codice }, { childLevel: 1 })))!;

async function openDetail({ Codice }: Evento): Promise<EventoDettaglio> {
  const doEv = (await outcome(CVDB.Evento.loadByKey(user.app, { Codice })))!;
  user.app.main.push('EventoDettaglio', { doEv });
  const detail = await user.top<EventoDettaglio>('EventoDettaglio');
  await vi.waitFor(() => expect(detail.IonCard.visible).toBe(true));
  return detail;
}

test('an event ends with those who came, another one is called off', async () => {
  const [bruno, carla] = [await logIn('bruno'), await logIn('carla')];
  const event = await announce('Giro <b>', 2);
  await store(club.open(), 'Partecipante', { IDEvento: event.Codice, IDUtente: bruno.Codice });
  await user.press((await openDetail(event)).btnConcludi);
  const ending = await user.top<Partecipanti>('Partecipanti');
  const ticks = (): string =>
    ending.dmUtente.uiRows
      .map((row) => row!.document)
      .map((document) => `${document.NickName} ${document.Partecipa ? 'x' : '-'}`)
      .join(', ');
  await vi.waitFor(() => expect(ticks()).toBe('bruno x, ada -, carla -'));
  const boxOf = (place: number): RemElem => ending.dmUtente.uiRows[place]!.element!;
  await vi.waitFor(() => expect(boxOf(2)?.containsClass('inactive')).toBe(true));
  await user.press(boxOf(0));
  await user.press(boxOf(2));
  expect(ticks()).toBe('bruno -, ada -, carla x'); // nobody changes places
  await vi.waitFor(() => expect(boxOf(2).containsClass('inactive')).toBe(false));

  await user.press(ending.btnSalva);
  expect(await user.answer(0)).toBe("Concludi l'evento <b>Giro &lt;b&gt;</b> ?");
  expect((await stored(event)).Stato).toBe('I');
  await user.press(ending.btnSalva);
  await user.answer(1);
  await user.top('Informazioni'); // the event's own screen has gone as well
  const over = await stored(event);
  expect([over.Stato, over.Partecipanti.getLoopCollection().map(({ IDUtente }) => IDUtente)]).toEqual([
    'E',
    [carla.Codice],
  ]);
  expect(await memosAbout(club, event.Codice)).toBe('C');
  expect([(await logIn('bruno')).NumGiri, (await logIn('carla')).NumGiri]).toEqual([null, 1]);

  const other = await announce('Notturna', 3);
  await user.press((await openDetail(other)).btnAnnulla);
  const cancelling = await user.top<Partecipanti>('Partecipanti');
  await user.type(cancelling.fldAnnotazione, 'Piove');
  cancelling.doEvento.TipoAttivita = null as never; // as a save that is refused
  await user.press(cancelling.btnSalva);
  await user.answer(1);
  expect(await user.answer(0)).toBe('Rilevati errori durante il salvataggio.');
  expect([cancelling.doEvento.Stato, cancelling.doEvento.Annotazione]).toEqual(['I', null]);
  cancelling.doEvento.restoreOriginal();
  await user.press(cancelling.btnSalva);
  await user.answer(1);
  await user.top('Informazioni');
  expect(await stored(other)).toMatchObject({ Stato: 'A', Annotazione: 'Piove' });
  expect(await memosAbout(club, other.Codice)).toBe('A');
});

test('a ride comes into the catalogue, is changed, serves an event, and can not be deleted then', async () => {
  user.app.main.push('GiriList');
  const list = await user.top<GiriList>('GiriList');
  await user.press(list.btnAdd);
  let form = await user.top<GiroGestione>('GiroGestione');
  await user.type(form.fldTitolo, 'Lago');
  await user.press(form.btnSalva);
  expect(await user.answer(0)).toBe(
    'Occorre inserire i seguenti campi: <br>Descrizione<br>Luogo Ritrovo<br>Luogo Partenza',
  );
  await user.type(form.fldDescrizione, 'Con la fontana');
  Object.assign(form.dmGiro.document!, { LuogoRitrovo: 'Lido', LuogoPartenza: 'Lido' }); // as the map does
  await user.type(form.fldlinkWhipLive, 'whip');
  await user.press(form.btnSalva);
  expect(await user.answer(0)).toContain('https://');
  await user.type(form.fldlinkWhipLive, '');
  await user.press(form.btnSalva);
  await user.top('GiriList');
  await vi.waitFor(() => expect(list.dmGiri.rows[0]?.element).toBeTruthy());
  const { Codice } = list.dmGiri.rows[0]!.document;
  expect(await memosAbout(club, Codice)).toBe('G');

  await user.press(list.dmGiri.rows[0]!.element!);
  const detail = await user.top<GiroDettaglio>('GiroDettaglio');
  await user.press(detail.btnEdit);
  form = await user.top<GiroGestione>('GiroGestione');
  await user.type(form.fldDifficoltaTecnica, 4);
  await user.send({ obj: form.fldDifficoltaTecnica.id, id: 'onInput' });
  expect([form.BadgeDT.innerText, form.BadgeDT.className]).toEqual(['Medio-Alta', 'bg-orange color-dark']);
  await user.send({ obj: form.IonNavlbar.id, id: 'onBackButton' });
  await user.top('GiroDettaglio');
  expect(detail.DifficoltaTecnica.innerText).toBe('Bassa');

  const { Codice: code } = await announce('Senza giro', 5);
  const event = (await outcome(CVDB.Evento.loadByKey(user.app, { Codice: code })))!;
  user.app.main.push('SelezionaGiro', { doEv: event });
  const picker = await user.top<SelezionaGiro>('SelezionaGiro');
  await vi.waitFor(() => expect(picker.dmGiri.rows[0]?.element).toBeTruthy());
  await user.press(picker.dmGiri.rows[0]!.element!);
  await user.answer(1);
  await user.top('GiroDettaglio');
  expect(event).toMatchObject({ IDGiro: Codice, Titolo: 'Lago', LuogoRitrovo: 'Lido' });
  expect(await outcome(event.save())).toBe(true);

  await user.press(detail.btnDelete);
  await user.answer(1);
  expect(await user.answer(0)).toBe('Non è stato possibile eliminare il giro');
  expect([detail.Title.innerText, detail.dmGiro.document!.deleted]).toEqual(['Lago', false]);
  user.app.main.pop(2);
});

test('the archive shows each past event once, the latest first', async () => {
  const titles: string[] = [];
  for (let i = 0; i < 45; i++) {
    titles.push(`Evento ${i}`);
    await announce(`Evento ${i}`, -3 - Math.floor(i / 15), { Stato: i % 2 ? 'E' : 'I' });
  }
  await announce('Annullato', -9, { Stato: 'A' });
  await announce('Ieri', -1);
  await store(club.open(), 'Partecipante', {
    IDEvento: (await announce('Il primo', -400)).Codice,
    IDUtente: (await logIn('bruno')).Codice,
  });
  user.app.main.push('Storia');
  const { dmStoria } = await user.top<Storia>('Storia');
  const rows = () =>
    dmStoria.rows.flatMap((row) =>
      row?.element ? [row as typeof row & { element: Storia['Template'] }] : [],
    );
  for (let shown = 10; shown < 46; shown += 10) {
    await vi.waitFor(() => expect(rows()).toHaveLength(shown));
    await user.send({ obj: dmStoria.schema!.listBox!.id, id: 'onNextPage', content: {} });
  }
  await vi.waitFor(() => expect(rows()).toHaveLength(46));
  const events = rows().map(({ document }) => document);
  expect(events.map(({ Titolo }) => Titolo).toSorted()).toEqual([...titles, 'Il primo'].toSorted());
  const days = events.map(({ DaData }) => DaData.getTime());
  expect(days).toEqual(days.toSorted((one, other) => other - one));
  const counts = () => rows().map(({ element }) => element.Box.Info.Container.Bikers.innerText);
  await vi.waitFor(() => expect(counts()).toEqual([...Array<string>(45).fill('0 bikers'), '1 bikers']));
});
