import type { Evento } from '../documents/evento.ts';
import { emptyFields } from './empty-fields.ts';

/** What staff still have to say about an event before it can be saved. */
export const missingFields = (event: Readonly<Partial<Evento>>): string[] =>
  emptyFields({
    'Data inizio evento': event.DaData,
    'Tipo attività': event.TipoAttivita,
    Location: event.Location,
    Titolo: event.Titolo,
    Descrizione: event.Descrizione,
    'Ora Ritrovo': event.OraRitrovo,
    'Luogo Ritrovo': event.LuogoRitrovo,
    ...(event.TerzoTempo
      ? {
          'Data Scadenza Terzo Tempo': event.DataScadenzaTT,
          'Ora Terzo Tempo': event.OraTT,
          'Luogo Terzo Tempo': event.NomeLuogoTT,
          'Indirizzo Terzo Tempo': event.LuogoTT,
        }
      : {}),
  });
