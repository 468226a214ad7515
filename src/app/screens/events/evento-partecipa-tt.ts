import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import { Evento } from '../../documents/evento.ts';
import { CVDB } from '../../documents/registry.ts';
import { patterns } from '../../rules/event-text.ts';
import { vltTipoPartecipante } from '../../values/club-lists.ts';
import type { Routes } from '../routes.ts';
import { clubScreen } from '../screen.ts';
import { saveFailed, warning } from '../../popups/dialogs.ts';
import { wideButton } from '../shared/editor.ts';
import { openPhoto } from '../shared/open-photo.ts';
import { column, page } from '../shared/page.ts';
import { formatOf, heading, place, showHead, showPlace, summary } from './event-card.ts';

const text = <const N extends string>(name: N) => ({ class: 'IonText', name }) as const;

const tree = [
  page('IonNavBar', 'Terzo Tempo', [
    column(
      summary(
        heading('TitoloLuogo', 'Dove'),
        text('fldLuogo'),
        place('cntLuogoTT', 'LuogoTT', 'vaiTerzoTempo', heading('TitoloRitrovo1', 'Indirizzo')),
        heading('TitoloOre', 'Ore'),
        text('fldOraTT'),
        heading('TitoloScadenza', 'Termine Prenotazione'),
        text('fldDataScadenza'),
      ),
      {
        class: 'Container',
        name: 'cntPartecipa',
        className: 'padding',
        children: [wideButton('btnPartecipa', 'Partecipa', 'secondary', 'partecipa')],
      },
    ),
  ]),
  {
    class: 'Collection',
    name: 'dmEvento',
    of: () => Evento,
    fills: { Title: 'Titolo', fldLuogo: 'NomeLuogoTT', LuogoTT: 'LuogoTT' },
    _on: { onRowComposition: 'componiEvento' },
  },
] as const satisfies readonly Definition[];

/** On which a member books the meal after an event, and nothing else. */
export class EventoPartecipaTT extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override onLoad({ doEv }: Partial<Routes['EventoPartecipaTT']>): void {
    if (doEv) this.dmEvento.document = doEv;
  }
  override onBack(): void {
    this.dmEvento.updateElements();
  }
  private get event(): Evento {
    return this.dmEvento.document!.document;
  }

  componiEvento(): void {
    const { event } = this;
    const format = formatOf(this.app);
    showHead(this, event);
    showPlace(this.cntLuogoTT, event.LuogoTT, event.LatitudineTT, event.LongitudineTT);
    this.fldOraTT.innerText = format(event.OraTT, patterns.time);
    this.fldDataScadenza.innerText = format(event.DataScadenzaTT, patterns.deadline);
  }
  *apriFoto(): Waiting<void> {
    yield* openPhoto(this.app, this.event.FileFoto);
  }
  *vaiTerzoTempo(): Waiting<void> {
    yield* this.app.openMaps(this.event.LatitudineTT, this.event.LongitudineTT);
  }
  *partecipa(): Waiting<void> {
    const { app, event, member } = this;
    const refusal = event.checkPrenTT() || (yield* this.findBooking());
    if (refusal) yield* warning(app, refusal);
    else if (yield* member.partecipaEventoTT(event)) this.pop('Home');
    else yield* saveFailed(app);
  }
  /** Says so when the member has a place already. */
  private *findBooking(): Waiting<string> {
    const { app, event, member } = this;
    const example = { IDEvento: event.Codice, IDUtente: member.Codice, Tipo: vltTipoPartecipante.TerzoTempo };
    const { length } = yield* CVDB.Partecipante.loadCollection(app, example);
    return length ? 'Partecipi già al terzo tempo' : '';
  }
}
publish('EventoPartecipaTT', EventoPartecipaTT);
