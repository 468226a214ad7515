import type { Waiting } from '../../shared/coroutine.ts';
import type { Session } from '../../server/core/session/session.ts';
import type { Document } from '../../server/documents/document.ts';
import { CVDB, type DocumentName } from '../documents/registry.ts';
import type { Asker, Facts } from './rights.ts';
import { lockMember } from './sql.ts';
import { countedItem } from './stock.ts';

/**
 * What the database says about a wish. Whatever another wish could change before this one is stored is locked until then.
 */
type Find<D> = (app: Session, row: D, by: NonNullable<Asker>) => Waiting<Facts>;

const facts: { readonly [N in DocumentName]?: Find<InstanceType<(typeof CVDB)[N]>> } = {
  *Partecipante(app, { IDEvento, IDUtente, Tipo }, by) {
    yield* lockMember(app, by.Codice);
    const event = yield* CVDB.Evento.loadByKey(app, { Codice: IDEvento });
    if (!event) return { event };
    const rows = yield* CVDB.Partecipante.loadCollection(app, { IDEvento, IDUtente, Tipo });
    const { Aperto, DataScadenzaPr } = event;
    return { event: { Aperto, DataScadenzaPr, mealRefusal: event.checkPrenTT(), booked: rows.length > 0 } };
  },
  *Prenotazione(app, { IDMerchandising }) {
    return { item: yield* countedItem(app, IDMerchandising) };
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
};

export function* factsFor(name: DocumentName, doc: Document, by: Asker): Waiting<Facts> {
  const find = facts[name] as Find<Document> | undefined;
  return find && by ? yield* find(doc.app!, doc, by) : {};
}
