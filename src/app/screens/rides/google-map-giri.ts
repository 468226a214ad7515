import type { Waiting } from '../../../shared/coroutine.ts';
import type { MapClick, MapFailure } from '../../../shared/widgets/wrappers/gmap.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import type { Collection } from '../../../server/documents/collection.ts';
import type { Evento } from '../../documents/evento.ts';
import type { Giro } from '../../documents/giro.ts';
import { CVDB } from '../../documents/registry.ts';
import { placeIn } from '../../rules/places.ts';
import { infoWindow, keyOfMarker, markerOf } from '../../rules/ride-marker.ts';
import { find } from '../../services/find.ts';
import { vlTipoGmap } from '../../values/club-lists.ts';
import type { Routes } from '../routes.ts';
import { clubScreen } from '../screen.ts';
import { withLoading } from '../../popups/loading.ts';
import { isWithoutService, mapFailureText, mapPage, requirements, say } from './map-page.ts';

// The map shows from the start: nobody hears a hidden one say that it could not load.
const {
  children: [{ children: bars, ...header }, content],
  ...whole
} = mapPage('Mappa giri', [], { zoom: 10, _on: { onClick: 'apri', onError: 'segnala' } });

/** This one title has a name of its own. */
const bar = { ...bars[0], children: [{ ...bars[0].children[0], name: 'Title' }] } as const;

const tree = [
  { ...whole, children: [{ ...header, children: [bar] }, content] },
] as const satisfies readonly Definition[];

/** Where the rides of the catalogue start, or some events. */
export class GoogleMapGiri extends clubScreen(tree) implements HandlersOf<typeof tree> {
  static override requirements = requirements;

  /** Absent when the screen shows the catalogue. */
  declare collEventi: Collection<Evento> | undefined;

  override *onLoad(options?: Routes['GoogleMapGiri']): Waiting<void> {
    this.collEventi = options?.collEventi;
    yield* withLoading(this.app, this.showAll(), '');
  }
  private *showAll(): Waiting<void> {
    yield* this.app.sleep(1500); // the page has come in, and the map is there
    if (!this.app.eleMap[this.id]) return;
    if (this.collEventi) this.addmarkerEV(this.collEventi);
    else yield* this.addmarkerGI();
  }

  *addmarkerGI(): Waiting<void> {
    try {
      this.addMarkers((yield* CVDB.Giro.loadCollection(this.app)).getLoopCollection());
    } catch (error) {
      say(this, 'Non è stato possibile caricare i giri, riprova.');
      throw error;
    }
  }
  addmarkerEV(events: Collection<Evento>): void {
    this.addMarkers(events.getLoopCollection());
  }
  /** The map goes to the last one that has a place on it. */
  private addMarkers(rides: readonly (Evento | Giro)[]): void {
    const { Gmap } = this;
    for (const ride of rides) {
      const { point } = placeIn(ride, vlTipoGmap.Partenza);
      if (!point) continue;
      const options = { draggable: false, infowindow: { content: infoWindow(ride) } };
      Gmap.addMarker(markerOf(ride), point, { animation: 'drop', ...options });
      Gmap.center = point;
    }
    Gmap.resizeMap();
  }

  /** A tap on the title in an info window. */
  *apri(event: MapClick): Waiting<void> {
    const Codice = 'target' in event ? keyOfMarker(event.target) : undefined;
    if (!Codice) return;
    if (this.collEventi) {
      const doEv = this.collEventi.getLoopCollection().find((one) => one.Codice === Codice);
      if (doEv) this.push('EventoDettaglio', { doEv, storia: true });
      return;
    }
    const giro = yield* find(CVDB.Giro, this.app, { Codice });
    if (giro) this.push('GiroDettaglio', { giro });
    else say(this, 'Questo giro non c’è più.');
  }
  /** Nothing is searched here, so it does not matter who could. */
  segnala(failure: MapFailure): void {
    if (!isWithoutService(failure)) say(this, mapFailureText(failure));
  }
}
publish('GoogleMapGiri', GoogleMapGiri);
