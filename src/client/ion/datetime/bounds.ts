import type { Column, PartName } from './columns.ts';

/** Which options of a date picker lie within the field's bounds, and where its wheels stand. Pure. */

/** Year, month from 0, day, hour, minute, second. */
export type DateParts = [number, number, number, number, number, number];

const hour = 3;
const units: Record<PartName, number> = { year: 0, month: 1, day: 2, ampm: hour, hour, minute: 4, second: 5 };

/** The coarse parts decide what the finer ones may be. */
const order = Object.keys(units) as PartName[];

export interface WheelChoice {
  /** The chosen option. */
  position: number;
  /** For each option: it may be chosen. */
  allowed: boolean[];
}

export interface Choice {
  parts: DateParts;
  /** One for each column. */
  wheels: WheelChoice[];
}

function daysIn([year, month]: DateParts): number {
  const last = new Date(0);
  last.setUTCFullYear(year, month + 1, 0);
  return last.getUTCDate();
}

/** The part that an option makes, from the first to the last value it leaves open: "pm" stands for twelve hours. */
function reach({ name, isHalf, options }: Column, place: number, parts: DateParts): [number, number] {
  const { number } = options[place]!;
  if (name === 'ampm') return [number * 12, number * 12 + 11];
  const value = isHalf ? Math.floor(parts[hour] / 12) * 12 + number : number;
  return [value, value];
}

/** The date with another option of one column. */
export function turn(column: Column, place: number, parts: DateParts): DateParts {
  const [value] = reach(column, place, parts);
  const changed: DateParts = [...parts];
  changed[units[column.name]] = column.name === 'ampm' ? value + (parts[hour] % 12) : value;
  return changed;
}

/**
 * Brings a date into the bounds, part by part. What no option stands for, such as a minute between two steps, goes to the
 * next lower one.
 */
export function choose(columns: Column[], date: DateParts, min: DateParts, max: DateParts): Choice {
  let parts: DateParts = [...date];
  const wheels: WheelChoice[] = columns.map(() => ({ position: 0, allowed: [] }));
  for (const name of order) {
    if (name === 'day') parts[2] = Math.min(parts[2], daysIn(parts));
    const at = columns.findIndex((column) => column.name === name);
    const column = columns[at];
    if (!column?.options.length) continue;
    const unit = units[name];
    const isAt = (bound: DateParts): boolean => bound.every((part, i) => i >= unit || part === parts[i]);
    const lowest = isAt(min) ? min[unit]! : -Infinity;
    const highest = Math.min(isAt(max) ? max[unit]! : Infinity, name === 'day' ? daysIn(parts) : Infinity);
    const reaches = column.options.map((_, place) => reach(column, place, parts));
    const allowed = reaches.map(([from, to]) => to >= lowest && from <= highest);
    const position = nearest(reaches, allowed, parts[unit]!);
    wheels[at] = { position: Math.max(position, 0), allowed };
    if (position >= 0) parts = turn(column, position, parts);
  }
  return { parts, wheels };
}

/** The last allowed one that does not go beyond the value, else the first; -1 when none is allowed. */
function nearest(reaches: [number, number][], allowed: boolean[], value: number): number {
  let found = -1;
  const isBetter = (from: number): boolean => {
    const best = reaches[found]?.[0] ?? Infinity;
    return from <= value ? best > value || from > best : from < best;
  };
  for (const [place, [from]] of reaches.entries()) if (allowed[place] && isBetter(from)) found = place;
  return found;
}
