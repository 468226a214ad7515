import type { ValueOf } from '../../shared/value-list.ts';
import type { Point } from '../../shared/widgets/wrappers/gmap.ts';
import { vlTipoGmap } from '../values/club-lists.ts';

/** The places of events and rides: where one meets, where the ride starts, where the meal after it is. */

export type PlaceKind = ValueOf<typeof vlTipoGmap>;

export interface Place {
  /** What people read: an address, or any words for the place. */
  text: string;
  /** Absent as long as nobody has shown it on the map. */
  point?: Point | undefined;
}

const columns: Readonly<Record<string, readonly [text: string, lat: string, lng: string] | undefined>> = {
  [vlTipoGmap.Ritrovo]: ['LuogoRitrovo', 'LatitudineRitrovo', 'LongitudineRitrovo'],
  [vlTipoGmap.Partenza]: ['LuogoPartenza', 'LatitudinePartenza', 'LongitudinePartenza'],
  [vlTipoGmap.TerzoTempo]: ['LuogoTT', 'LatitudineTT', 'LongitudineTT'],
};

/** Reads one of the document's places. A latitude alone is no point. */
export function placeIn(doc: object, kind: PlaceKind): Place {
  const values = doc as Readonly<Record<string, unknown>>;
  const [text, lat, lng] = columns[kind]?.map((name) => values[name]) ?? [];
  const point = typeof lat === 'number' && typeof lng === 'number' ? { lat, lng } : undefined;
  return { text: (text as string | null | undefined) ?? '', point };
}

/** The place as values of a document. */
export function placeValues(kind: PlaceKind, { text, point }: Place): Record<string, unknown> {
  const values = [text || null, point?.lat ?? null, point?.lng ?? null];
  return Object.fromEntries((columns[kind] ?? []).map((name, i) => [name, values[i]]));
}

/** Stands for a place that has no name. */
export const pointText = ({ lat, lng }: Point): string => `${lat.toFixed(5)}, ${lng.toFixed(5)}`;

/** What people call the place, if anything. */
export const nameOf = ({ text, point }: Place): string => (point && text === pointText(point) ? '' : text);
