import { App } from '../../server/core/namespace.ts';
import type { Utils } from '../services/utils.ts';
import type { Accesso } from './accesso.ts';
import type { Acconto } from './acconto.ts';
import type { BachecaLettura } from './bacheca-lettura.ts';
import type { Bacheca } from './bacheca.ts';
import type { Conclusione } from './conclusione.ts';
import type { Dispositivo } from './dispositivo.ts';
import type { Evento } from './evento.ts';
import type { Giro } from './giro.ts';
import type { Iscrizione } from './iscrizione.ts';
import type { Log } from './log.ts';
import type { Merchandising } from './merchandising.ts';
import type { Mtb } from './mtb.ts';
import type { NewsLettura } from './news-lettura.ts';
import type { News } from './news.ts';
import type { Parametro } from './parametro.ts';
import type { Partecipante } from './partecipante.ts';
import type { Prenotazione } from './prenotazione.ts';
import type { Stagione } from './stagione.ts';
import type { TipoAttivita } from './tipo-attivita.ts';
import type { TotaleTaglia } from './totale-taglia.ts';
import type { Utente } from './utente.ts';
import type { Video } from './video.ts';
import type { Votazione } from './votazione.ts';

interface ClubClasses {
  Utils: typeof Utils;
  Accesso: typeof Accesso;
  Utente: typeof Utente;
  Giro: typeof Giro;
  Dispositivo: typeof Dispositivo;
  Evento: typeof Evento;
  Acconto: typeof Acconto;
  Partecipante: typeof Partecipante;
  Bacheca: typeof Bacheca;
  BachecaLettura: typeof BachecaLettura;
  Mtb: typeof Mtb;
  Video: typeof Video;
  Votazione: typeof Votazione;
  Merchandising: typeof Merchandising;
  Prenotazione: typeof Prenotazione;
  News: typeof News;
  NewsLettura: typeof NewsLettura;
  TotaleTaglia: typeof TotaleTaglia;
  Iscrizione: typeof Iscrizione;
  Stagione: typeof Stagione;
  Log: typeof Log;
  Parametro: typeof Parametro;
  TipoAttivita: typeof TipoAttivita;
  Conclusione: typeof Conclusione;
}

export type DocumentName = Exclude<keyof ClubClasses, 'Utils'>;

/**
 * The club's classes, as `App.CVDB` has them. Documents that need each other find each other here when they run, since
 * their files can't import each other in a circle.
 */
export const CVDB = (App['CVDB'] ??= {}) as ClubClasses;
