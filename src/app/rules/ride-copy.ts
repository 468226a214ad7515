import type { Evento } from '../documents/evento.ts';
import type { Giro } from '../documents/giro.ts';

/** What an event has from the ride of the catalogue that it follows, also where the ride has nothing. */
const common = [
  ...['Tipo', 'Titolo', 'Descrizione'],
  ...['LuogoRitrovo', 'LatitudineRitrovo', 'LongitudineRitrovo'],
  ...['LuogoPartenza', 'LatitudinePartenza', 'LongitudinePartenza'],
  ...['Durata', 'Km', 'DislivelloPositivo', 'DislivelloNegativo', 'FileFoto', 'FileTraccia'],
  ...['DifficoltaFisica', 'DifficoltaTecnica', 'IndiceMorvisco'],
] as (keyof Giro & keyof Evento)[];

export const rideValues = (ride: Readonly<Giro>): Partial<Evento> => ({
  IDGiro: ride.Codice,
  ...Object.fromEntries(common.map((name) => [name, ride[name]])),
  linkStrava: ride.linkWhip,
});
