import type { Waiting } from '../../shared/coroutine.ts';
import type { Session } from '../../server/core/session/session.ts';
import type { Document } from '../../server/documents/document.ts';
import type { Evento } from '../documents/evento.ts';
import type { Partecipante } from '../documents/partecipante.ts';
import { CVDB, type DocumentName } from '../documents/registry.ts';
import { isStaff } from '../rules/staff.ts';
import { wordMemo } from './memos.ts';
import type { Asker, Facts } from './rights.ts';
import { lockMember, sql } from './sql.ts';
import { offeredItem } from './stock.ts';

/**
 * What the database says about a wish. Whatever another wish could change before this one is stored is locked until then.
 */
type Find<D> = (app: Session, row: D, by: NonNullable<Asker>) => Waiting<Facts>;

const facts: { readonly [N in DocumentName]?: Find<InstanceType<(typeof CVDB)[N]>> } = {
  *Partecipante(app, wanted, by) {
    const { IDEvento, IDUtente, Tipo } = wanted;
    if (IDUtente !== by.Codice && !isStaff(by)) return {}; // it will be refused, and must not hold up that member
    // Before the member's lock: whoever concludes the event holds it and goes on to its riders.
    yield* sql(app, 'select 1 from Eventi where Codice = $1 for key share', IDEvento);
    yield* lockMember(app, IDUtente);
    // Two hundred may join at once, and none of them needs what a loaded event shows.
    const [row] = yield* sql<Partial<Evento> & { booked: boolean }>(app, askEvent, IDEvento, IDUtente, Tipo);
    if (!row) return { event: null };
    const { booked, ...dates } = row;
    const event = new CVDB.Evento(app, dates);
    const { Prenotabile, Aperto, Stato, DataScadenzaPr } = event;
    const mealRefusal = event.checkPrenTT();
    const isBooked = booked || comesTwice(wanted);
    return { event: { Prenotabile, Aperto, Stato, DataScadenzaPr, mealRefusal, booked: isBooked } };
  },
  *Prenotazione(app, booking) {
    if (booking.inserted) return { item: yield* offeredItem(app, booking) };
    return { item: yield* CVDB.Merchandising.loadByKey(app, { Codice: booking.IDMerchandising }) };
  },
  *Iscrizione(app, _row, { Codice: IDUtente }) {
    yield* lockMember(app, IDUtente);
    const season = yield* CVDB.Stagione.loadByKey(app, { Attivo: true });
    if (!season) return { season };
    const { Anno: year } = season;
    const given = yield* CVDB.Iscrizione.loadCollection(app, { IDUtente, AnnoIscrizione: year });
    return { season: { year, applied: given.length > 0 } };
  },
  *Votazione(app, _row, { Codice: IDUtente }) {
    yield* lockMember(app, IDUtente);
    const year = app.locale.now().year();
    const given = yield* CVDB.Votazione.loadCollection(app, { IDUtente, Anno: year });
    return { votes: { year, given: given.length } };
  },
  *Bacheca(app, { Tipo, IDCodice }, { Codice }) {
    return { memo: { TipoDue: null, ...(yield* wordMemo(app, Codice, Tipo!, IDCodice!)) } };
  },
};

/** A phone may hang a second row below the event that it saves. */
const comesTwice = (wanted: Partecipante): boolean =>
  (wanted.collection?.getLoopCollection() as Partecipante[] | undefined)?.some(
    (other) =>
      other !== wanted && other.inserted && other.IDUtente === wanted.IDUtente && other.Tipo === wanted.Tipo,
  ) ?? false;

const askEvent = `select
    Prenotabile as "Prenotabile", Aperto as "Aperto", Stato as "Stato",
    DataScadenzaPr as "DataScadenzaPr", DataScadenzaTT as "DataScadenzaTT",
    exists (select 1 from Partecipanti where IDEvento = $1 and IDUtente = $2 and Tipo = $3) as booked
  from Eventi where Codice = $1`;

export function* factsFor(name: DocumentName, doc: Document, by: Asker): Waiting<Facts> {
  const find = facts[name] as Find<Document> | undefined;
  return find && by ? yield* find(doc.app!, doc, by) : {};
}
