import type { Common } from '../common.ts';
import type { LibraryOptions } from './gmap.ts';

/** A chart drawn by the hosted library: the rows' first column has the labels, the others the values. */
export interface GoogleCharts extends Common {
  /** The library's version; only the screen's definition decides on it. */
  version: string;
  type: string;
  /** Options for drawing, as a record or its JSON text. They replace the former. */
  options: LibraryOptions | string;
  /** Labels of the columns, in place of their names. */
  seriesNames: string[];
}

/** What "onSelect" tells. */
export interface ChartSelection {
  row: number | null;
  column: number | null;
}

/** What "onError" tells: the step that failed, and why. */
export interface ChartFailure {
  location: string;
  name: string;
  message: string;
}
