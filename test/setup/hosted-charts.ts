/**
 * Stands in for the hosted chart library, with what we use of it. Tests see what was drawn and act as the user.
 */

type Listener = () => void;
const listeners = new Map<object, [string, Listener][]>();
const fire = (source: object, name: string): void => {
  for (const [event, listener] of listeners.get(source) ?? []) if (event === name) listener();
};

class Table {
  readonly rows: unknown[][];
  constructor(rows: unknown[][]) {
    if (rows.some((row) => row.length !== rows[0]!.length)) throw new Error('Row given with another size');
    this.rows = structuredClone(rows);
  }
  getNumberOfColumns = (): number => this.rows[0]!.length;
  getNumberOfRows = (): number => this.rows.length - 1;
  setCell = (row: number, column: number, value: unknown): void => void (this.rows[row + 1]![column] = value);
  addRow = (row: unknown[]): void => void this.rows.push(row);
  removeRow = (row: number): void => void this.rows.splice(row + 1, 1);
  setColumnLabel = (column: number, label: string): void => void (this.rows[0]![column] = label);
}

interface Settings {
  chartType: string;
  dataTable: Table;
  options: object;
}

class ChartWrapper {
  settings: Settings;
  selection: { row?: number; column?: number }[] = [];
  constructor(settings: Settings) {
    this.settings = settings;
  }
  draw(): void {
    const { chartType: type, dataTable, options } = this.settings;
    charts.drawings.push({ type, options, rows: structuredClone(dataTable.rows) });
    charts.last = this;
  }
  getChart = (): object => ({
    getSelection: () => this.selection,
    setSelection: (selection: []) => (this.selection = selection),
  });
  getChartType = (): string => this.settings.chartType;
  setChartType = (type: string): void => void (this.settings.chartType = type);
  getOptions = (): object => this.settings.options;
  setOptions = (options: object): void => void (this.settings.options = options);
  setDataTable = (table: Table): void => void (this.settings.dataTable = table);
  /** A click on an item. */
  select(row: number, column: number): void {
    this.selection = [{ row, column }];
    fire(this, 'select');
  }
}

class ChartEditor {
  declare wrapper: ChartWrapper;
  openDialog({ settings }: ChartWrapper): void {
    this.wrapper = new ChartWrapper({ ...settings });
    charts.editor = this;
  }
  getChartWrapper = (): ChartWrapper => this.wrapper;
  confirm(type: string, options: object): void {
    Object.assign(this.wrapper.settings, { chartType: type, options });
    fire(this, 'ok');
  }
}

const charts = {
  drawings: [] as { type: string; options: object; rows: unknown[][] }[],
  last: undefined as ChartWrapper | undefined,
  editor: undefined as ChartEditor | undefined,
};

const events = {
  addListener: (source: object, event: string, listener: Listener): void =>
    void listeners.set(source, [...(listeners.get(source) ?? []), [event, listener]]),
};
Object.assign(globalThis, {
  charts,
  google: {
    charts: { load() {}, setOnLoadCallback: (ready: Listener) => setTimeout(ready, 20) },
    visualization: {
      arrayToDataTable: (rows: unknown[][]) => new Table(rows),
      ChartWrapper,
      ChartEditor,
      events,
    },
  },
});

declare global {
  var charts: {
    drawings: { type: string; options: object; rows: unknown[][] }[];
    last?: ChartWrapper;
    editor?: ChartEditor;
  };
}
