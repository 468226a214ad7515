import type { Point } from '../../../shared/widgets/wrappers/gmap.ts';
import { isGiven } from '../../ui/is-given.ts';

/** Reads the many forms in which a place on the map may be given. */

/** A point, or an address that has yet to be looked up. */
export type Place = Point | string;

interface PositionRecord {
  lat?: unknown;
  lng?: unknown;
  latLng?: PositionRecord;
}

/** Nothing for what is no position. What is not given at all stands for the point 0, 0. */
export function placeOf(position: unknown): Place | undefined {
  if (!isGiven(position)) return { lat: 0, lng: 0 };
  const read = typeof position === 'string' ? readText(position) : position;
  return typeof read === 'string' ? read : pointOf(read as PositionRecord);
}

/** JSON text of a record or a text; any other text is an address, also one that is only a postal code. */
function readText(text: string): unknown {
  try {
    const read: unknown = JSON.parse(text);
    return typeof read === 'string' || (typeof read === 'object' && read) ? read : text;
  } catch {
    return text;
  }
}

function pointOf(record: PositionRecord): Point | undefined {
  const { lat, lng } = record.latLng ?? record;
  const point = { lat: numberOf(lat), lng: numberOf(lng) };
  return Number.isFinite(point.lat) && Number.isFinite(point.lng) ? point : undefined;
}

/** Positions of the hosted library have functions, columns of a database may bring texts. */
function numberOf(value: unknown): number {
  const read: unknown = typeof value === 'function' ? value() : value;
  return typeof read === 'number' || (typeof read === 'string' && read.trim()) ? Number(read) : NaN;
}

/** The points among some positions. */
export const pointsOf = (positions: unknown[]): Point[] =>
  positions.map(placeOf).filter((place) => typeof place === 'object');

/** The part of a line's path that the map is to show: all of it, what lies between two places in it, or nothing. */
export function pathInView<T>(path: T[], setBounds: unknown): T[] {
  if (!setBounds) return [];
  const isPart = Array.isArray(setBounds) && setBounds.length === 2;
  const [first, last] = isPart ? (setBounds as [number, number]) : [0, path.length - 1];
  return path.slice(Math.max(first, 0), Math.max(last + 1, 0));
}
