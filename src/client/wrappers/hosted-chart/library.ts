import { loadScript } from '../../../web/load.ts';

/** The hosted chart library, as far as we use it. */

export interface Table {
  getNumberOfColumns(): number;
  getNumberOfRows(): number;
  setCell(row: number, column: number, value: unknown): void;
  addRow(values: unknown[]): void;
  removeRow(row: number): void;
  setColumnLabel(column: number, label: string): void;
}

export interface Chart {
  getSelection?(): { row?: number | null; column?: number | null }[];
  setSelection?(selection: []): void;
  clearChart?(): void;
}

export interface Wrapper {
  draw(box?: HTMLElement): void;
  getChart(): Chart | null;
  getChartType(): string;
  setChartType(type: string): void;
  getOptions(): object;
  setOptions(options: object): void;
  setDataTable(table: Table): void;
}

export interface Editor {
  openDialog(wrapper: Wrapper, options: object): void;
  getChartWrapper(): Wrapper;
}

interface Visualization {
  arrayToDataTable(rows: unknown[][]): Table;
  ChartWrapper: new (settings: { chartType: string; dataTable: Table; options: object }) => Wrapper;
  ChartEditor: new () => Editor;
  events: { addListener(source: object, event: string, listener: () => void): void };
}

interface Google {
  charts: { load(version: string, options: object): void; setOnLoadCallback(ready: () => void): void };
  visualization: Visualization;
}

const address = 'https://www.gstatic.com/charts/loader.js';
const packages = ['corechart', 'sankey', 'gantt', 'charteditor'];

let coming: Promise<Visualization> | undefined;

/** The page has one library, in the version that was asked for first. When it hasn't come, the next widget asks again. */
export function loadLibrary(version: string): Promise<Visualization> {
  coming ??= load(version).catch((error: unknown) => {
    coming = undefined;
    throw error;
  });
  return coming;
}

async function load(version: string): Promise<Visualization> {
  if (!(await loadScript(address))) throw new Error(`${address} has not loaded`);
  const { google } = globalThis as unknown as { google: Google };
  google.charts.load(version, { packages });
  await new Promise<void>((ready) => google.charts.setOnLoadCallback(ready));
  return google.visualization;
}
