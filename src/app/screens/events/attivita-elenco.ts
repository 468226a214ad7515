import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { HandlersOf } from '../../../server/core/ui/definition.ts';
import type { InRow } from '../../../server/datamap/ui/definition.ts';
import type { Evento } from '../../documents/evento.ts';
import type { TipoAttivita } from '../../documents/tipo-attivita.ts';
import type { Routes } from '../routes.ts';
import { clubScreen } from '../screen.ts';
import { showEvent, type EventList } from '../shared/event-row.ts';
import { joinOrLeave } from '../shared/join.ts';
import { withLoading } from '../../popups/loading.ts';
import { newest } from '../shared/newest.ts';
import { upcomingEvents } from '../shared/upcoming-events.ts';
import { tree } from './attivita-elenco.tree.ts';

const list: EventList = { letter: '', picture: '', fullHidesJoin: true, unknownType: '' };

/** The coming events of one kind, or of all. */
export class AttivitaElenco extends clubScreen(tree) implements HandlersOf<typeof tree> {
  /** The kind's key; empty for all. */
  declare codTipoAttivita: string | undefined;

  override *onLoad({ tipoAttivita }: Routes['AttivitaElenco']): Waiting<void> {
    this.codTipoAttivita = tipoAttivita.Codice;
    this.showType(tipoAttivita);
    yield* this.caricaEventi(this.codTipoAttivita);
  }
  override *onBack(): Waiting<void> {
    yield* this.caricaEventi(this.codTipoAttivita);
  }

  private showType({ Titolo, Descrizione, Colore, Icona }: TipoAttivita): void {
    const color = Colore ?? '';
    this.lblTipoAttivita.innerText = Titolo ?? '';
    this.lblTipoAttivita.style['color'] = color;
    this.txtDescTipoAttivita.innerText = Descrizione ?? '';
    this.cntIcon.style['backgroundColor'] = color;
    this.icoTipoAttivita.icon = Icona ?? '';
    this.crdTipoAttivita.style['borderBottom'] = `5px solid ${color}`;
  }

  *caricaEventi(type: string | undefined): Waiting<void> {
    const isNewest = newest(this, 'events');
    const wanted = type ? { TipoAttivita: type } : {};
    const events = yield* withLoading(this.app, upcomingEvents(this.app, wanted));
    if (!isNewest()) return;
    this.dmEventi.collection = events;
    this.nessuneventocnt.visible = !events.length;
    this.nessuneventotext.innerText = 'Al momento non ci sono eventi in programma';
  }
  *componiEvento(row: Evento): Waiting<void> {
    yield* showEvent(this, row, list);
  }

  apriEvento(_event: unknown, { row }: InRow<AttivitaElenco['dmEventi']>): void {
    this.push('EventoDettaglio', { doEv: row.document, storia: false });
  }
  *partecipa(_event: unknown, { row }: InRow<AttivitaElenco['dmEventi']>): Waiting<void> {
    yield* joinOrLeave(this, row.document, () => this.caricaEventi(this.codTipoAttivita));
  }
}
publish('AttivitaElenco', AttivitaElenco);
