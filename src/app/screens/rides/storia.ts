import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import { raiseLater } from '../../../server/core/process/turns.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import { PagingModes } from '../../../server/datamap/paging.ts';
import type { InRow, RowOf } from '../../../server/datamap/ui/definition.ts';
import { Evento } from '../../documents/evento.ts';
import { loadParticipants } from '../../services/participants.ts';
import { vltStatoEventi } from '../../values/club-lists.ts';
import { clubScreen } from '../screen.ts';
import { nothing } from '../shared/nothing.ts';
import { column, page } from '../shared/page.ts';
import { pastEvent, showPastEvent } from '../shared/past-event.ts';

const tree = [
  page('IonNavBar', 'Archivio Eventi', [
    column(
      { class: 'IonList', name: 'IonList', children: [pastEvent('Template', 'apri')] },
      nothing('NessunEvento', 'Nessun evento'),
    ),
  ]),
  {
    class: 'Collection',
    name: 'dmStoria',
    of: () => Evento,
    autoLoad: false,
    pageSize: 10,
    dataPageSize: 20,
    dataPagingMode: PagingModes.offset,
    template: 'Template',
    fills: { TitoloEvento: 'Titolo' },
    _on: { onRowComposition: 'componiEvento' },
  },
] as const satisfies readonly Definition[];

/** What the club has done so far, the latest first. */
export class Storia extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override *onLoad(): Waiting<void> {
    this.dmStoria.afterLoad = () => this.countRiders();
    yield* this.caricaEventi();
  }
  /** An event belongs to the past from the second day after its end. */
  *caricaEventi(): Waiting<void> {
    const { app, dmStoria } = this;
    const yesterday = app.locale.today().subtract(1, 'days').format('YYYY-MM-DD');
    dmStoria.clear();
    dmStoria.clearFilters();
    dmStoria.addFilter('AData', `<${yesterday}`);
    dmStoria.addFilter('Stato', `#${vltStatoEventi.Annullato}`);
    dmStoria.orderBy = 'DaData desc, OraRitrovo desc, Codice desc';
    yield* dmStoria.reload();
    this.NessunEvento.visible = !dmStoria.length;
  }
  /** For all events of a page at once. Without the riders they show all the same. */
  private *countRiders(): Waiting<void> {
    const fresh = this.dmStoria.getLoopCollection().filter(({ Partecipanti }) => !Partecipanti.loaded);
    try {
      yield* loadParticipants(this.app, fresh);
      this.dmStoria.updateElements(); // some rows show already
    } catch (error) {
      raiseLater(this.app, error);
    }
  }

  componiEvento({ document: event }: RowOf<Storia['dmStoria']>, row: Storia['Template']): void {
    showPastEvent(this.app, event, row);
    row.Box.Info.Autore.visible = false;
  }
  apri(_event: unknown, { row }: InRow<Storia['dmStoria']>): void {
    this.push('EventoDettaglio', { doEv: row.document, storia: true });
  }
}
publish('Storia', Storia);
