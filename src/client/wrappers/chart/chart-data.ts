import type { RowValues } from '../../../shared/wire/row-data.ts';
import type { LibraryOptions } from '../../ui/library-options.ts';

/** Rows as the chart library takes them. Pure. */

export interface Series extends LibraryOptions {
  label: unknown;
  data: unknown[];
}

export interface Point {
  x: unknown;
  y: unknown;
  r?: unknown;
  /** The row that it comes from. */
  pos: number;
}

export interface Points extends LibraryOptions {
  label: unknown;
  data: Point[];
}

export type ChartData =
  | { shape: 'series'; labels: unknown[]; datasets: Series[] }
  | { shape: 'points'; datasets: Points[] };

export const shapeOf = (type?: string): ChartData['shape'] =>
  type === 'scatter' || type === 'bubble' ? 'points' : 'series';

const look = {
  backgroundColor: 'rgba(66, 134, 244, 0.6)',
  borderColor: 'rgba(66, 134, 244, 0.6)',
  borderWidth: 2,
};

/** Groups are counted from 0, so one far away would make as many empty series. */
const mostGroups = 1000;

const groupOf = (value: unknown): number => {
  const group = Number(value);
  return Number.isInteger(group) && group > 0 && group < mostGroups ? group : 0;
};

/** @param own the options of each series */
export function chartData(
  type: string | undefined,
  columns: string[],
  rows: RowValues[],
  own: (LibraryOptions | null | undefined)[] = [],
): ChartData {
  if (shapeOf(type) === 'series') {
    const datasets = columns.slice(1).map((name, at) => {
      const options = own[at] ?? {};
      return { ...look, ...options, label: options['label'] || name, data: rows.map((row) => row[at + 1]) };
    });
    return { shape: 'series', labels: rows.map(([label]) => label), datasets };
  }
  const isBubble = type === 'bubble';
  const groups: Point[][] = [];
  rows.forEach(([x, y, third, fourth], pos) => {
    const group = groupOf(isBubble ? fourth : third);
    while (groups.length <= group) groups.push([]);
    groups[group]!.push(isBubble ? { x, y, r: third ?? 0, pos } : { x, y, pos });
  });
  const datasets = groups.map((data, at) => ({ label: '', ...look, ...own[at], data }));
  return { shape: 'points', datasets };
}

/** A scatter chart is drawn as a line, whose points would else stand at equal distances. */
export function drawnOptions(type: string, options: LibraryOptions): LibraryOptions {
  const { datasets: _, ...own } = structuredClone(options); // the library writes into what it gets
  if (type !== 'scatter') return own;
  const scales = own['scales'] as { xAxes?: LibraryOptions[] } | undefined;
  const xAxes = (scales?.xAxes ?? [{}]).map((axis) => ({ type: 'linear', position: 'bottom', ...axis }));
  return { ...own, scales: { ...scales, xAxes } };
}

const isRecord = (value: unknown): value is LibraryOptions =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Writes options into others: records and lists entry by entry, anything else in place of what was there. */
export function mergeOptions(target: LibraryOptions | unknown[], given: LibraryOptions | unknown[]): void {
  const into = target as LibraryOptions;
  for (const [name, value] of Object.entries(given)) {
    const old = into[name];
    if (value === null && isRecord(old) && Array.isArray(given)) continue; // an entry that is not given
    if (isRecord(value)) mergeOptions(isRecord(old) ? old : (into[name] = {} as LibraryOptions), value);
    else if (Array.isArray(value))
      mergeOptions(Array.isArray(old) ? old : (into[name] = [] as unknown[]), value);
    else into[name] = value;
  }
}
