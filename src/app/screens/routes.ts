import type { ValueOf } from '../../shared/value-list.ts';
import type { Collection } from '../../server/documents/collection.ts';
import type { Acconto } from '../documents/acconto.ts';
import type { Evento } from '../documents/evento.ts';
import type { Giro } from '../documents/giro.ts';
import type { Merchandising } from '../documents/merchandising.ts';
import type { Mtb } from '../documents/mtb.ts';
import type { News } from '../documents/news.ts';
import type { Prenotazione } from '../documents/prenotazione.ts';
import type { TipoAttivita } from '../documents/tipo-attivita.ts';
import type { Utente } from '../documents/utente.ts';
import type { vlTipoGmap, vltViewApertura } from '../values/club-lists.ts';

type None = object;

/**
 * Every screen by the name of its class, with what it wants to be told when it opens. Screens open each other by these
 * names, so none has to import another.
 */
export interface Routes {
  // Start
  Intro: None;
  Login: None;
  Splash: None;
  InformativaPrivacy: { view?: ValueOf<typeof vltViewApertura> };
  Informazioni: None;
  Registrazione: None;
  RecuperoPassword: None;
  Home: None;

  // Events
  AttivitaElenco: { tipoAttivita: TipoAttivita };
  EventoDettaglio: { doEv: Evento; storia?: boolean };
  EventoGestione: { doEv?: Evento };
  EventoPartecipa: { doEv: Evento; partecipa?: boolean; terzotempo?: boolean };
  EventoPartecipaTT: { doEv: Evento };
  Partecipanti: { doEv: Evento; tipo: 'concludi' | 'annulla' };
  AccontiBikers: { evento: Evento; coll?: Collection<Utente>; totale?: number };
  /** The event's key alone. */
  AccontiElenco: string;
  AccontiGestione: { acconto?: Acconto | null; evento: Evento; biker: Utente };
  Storia: None;

  // Members
  Bacheca: None;
  /** The notes stand below the names of these members. */
  Bikers: { coll?: Collection<Utente>; consegna?: boolean; notes?: ReadonlyMap<string, string> };
  ProfiloPubblico: { utente?: Utente };
  Profilo: None;
  CambiaPwd: None;
  Disclaimer: { backbutton?: boolean };
  CertificatoMedico: { utente?: Utente };
  Tessera: None;
  Tesseramento: None;
  Iscrizione: { maggiorenne: boolean };
  Mtb: None;
  MtbDettaglio: { mtb?: Mtb };
  MtbGestione: { doMtb?: Mtb };

  // Rides
  GiriList: None;
  GiroDettaglio: { giro: Giro };
  GiroGestione: { doGiro?: Giro };
  SelezionaGiro: { doEv: Evento };
  GoogleMap: { classe: Evento | Giro; tipo: ValueOf<typeof vlTipoGmap> };
  GoogleMapGiri: { collEventi?: Collection<Evento> };

  // Shop, news and videos
  Merchandising: None;
  MercandisingDettaglio: { gadget: Merchandising; prenot?: Prenotazione | null };
  MerchandisingGestione: { gadget?: Merchandising };
  Prenotazioni: { gadget: Merchandising };
  Consegna: { biker: string };
  NewsDettaglio: { news: News };
  NewsGestione: { news?: News };
  Video: None;
  VideoGestione: None;
  ModalFiltroVideo: { utente?: string; anno?: string };
}
export type ScreenName = keyof Routes;
