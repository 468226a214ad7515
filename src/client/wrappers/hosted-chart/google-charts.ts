/*
 * Draws rows from the server side with the hosted chart library and reports selections and
 * failures. Until the library has loaded, each set of properties waits in `waiting`; `load` then
 * applies them in order. `reset` holds the rows as they now stand, and `data` the library's table
 * of them. `isKept` tells which path a change of rows takes: all rows drawn anew by `drawKept`, or
 * the table changed in place and drawn soon after. Calls into the library mostly run inside
 * `attempt`, so that an exception becomes a report.
 */
import type {
  ChartFailure,
  GoogleCharts as Properties,
} from '../../../shared/widgets/wrappers/google-charts.ts';
import type { RowDataUpdate, RowReset, RowValues } from '../../../shared/wire/row-data.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../../runtime/element/element.ts';
import { pressCounts } from '../../runtime/frame/touches.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { changeDesign } from '../../ui/design-tools.ts';
import { takeEvent } from '../../ui/events.ts';
import { libraryOptions, type LibraryOptions } from '../../ui/library-options.ts';
import { listen, owned } from '../../runtime/element/owned.ts';
import { changeOf, eventOf } from '../../ui/report.ts';
import { reportFault } from '../../runtime/element/report-fault.ts';
import { applyWholeRows } from '../../ui/rows.ts';
import { soon } from '../../ui/soon.ts';
import { loadLibrary, type Chart, type Editor, type Table, type Wrapper } from './library.ts';
import { sampleFor } from './samples.ts';
import { cellsOf, tableOf } from './table.ts';

type Library = Awaited<ReturnType<typeof loadLibrary>>;

/** ms within which the library's word of a selection and the click that made it belong together. */
const sameClick = 100;

const properties: PropertyTable<GoogleCharts, Properties & { data: RowDataUpdate }> = {
  data(widget, update) {
    widget.takeRows(update);
  },
  version() {}, // the library has loaded by now
  type(widget, type) {
    widget.changeChartType(type);
  },
  options(widget, options) {
    widget.changeChartOptions(options);
  },
  seriesNames(widget, names) {
    widget.changeChartColumnNames(names);
  },
};

/** A chart that the hosted library draws. Until that has loaded, updates wait in their order. */
export class GoogleCharts extends Element {
  declare library?: Library;
  /**
   * Emptied once by `load`; nothing is added after the library is there.
   */
  declare waiting: PropertySet[];
  declare type?: string;
  declare options: LibraryOptions;
  /**
   * Labels by column. A gap leaves that column's label as it is.
   */
  declare columnNames?: (string | undefined)[];
  /** The last reset, with every change of its rows since. Absent until the first. */
  declare reset?: RowReset | undefined;
  /** Rows that came before any reset. */
  declare early: RowValues[];
  /** The reset has rows that were never drawn: the chart was hidden, or there were none. */
  declare isKept?: boolean;
  /** What is drawn, while there is something. */
  declare data?: Table;
  /**
   * Absent until rows or a sample were drawn for the first time, so property changes before that
   * are only remembered.
   */
  declare wrap?: Wrapper;
  declare sendError: boolean;
  declare sendOnSelect: boolean;
  /** When the last selection was told. */
  declare toldAt?: number;
  /** The library's own editor, until a drawing takes over what was chosen there. */
  declare chartEditor?: Editor | undefined;
  /**
   * Many row changes in one go lead to one drawing.
   */
  declare drawSoon: () => void;

  override build(definition: WidgetDefinition): void {
    Object.assign(this, { waiting: [], options: {}, early: [] });
    this.drawSoon = soon(this, () => this.drawChart());
    this.domObj = document.createElement('div');
    this.domObj.id = this.id;
    this.domObj.addEventListener('click', () => this.onBoxClick());
    // The library isn't there yet, so this only puts a copy of the definition first in the queue.
    this.updateElement(definition);
    this.attachEvents(definition.events);
    this.parent.appendChildObject(this, this.domObj);
    owned(this, () => this.chart()?.clearChart?.());
    void this.load((definition['version'] as string | undefined) || '45');
  }

  private async load(version: string): Promise<void> {
    try {
      this.library = await loadLibrary(version);
    } catch (error) {
      // One more attempt for each failure: the listener ends itself first, and a new failure sets
      // up the next.
      const stop = listen(this, window, 'online', () => {
        stop();
        void this.load(version);
      });
      return this.notifyError('constructor', error);
    }
    // Another widget may have taken the id by now, so the object itself is compared.
    if (Client.eleMap[this.id] !== (this as unknown)) return; // closed meanwhile
    // With `library` set, `updateElement` now applies a set instead of queueing it. One that fails
    // is reported and doesn't keep the later ones from their turn.
    for (const set of this.waiting.splice(0)) {
      try {
        this.updateElement(set);
      } catch (error) {
        reportFault(this, (error as Error).message);
      }
    }
    // After the waiting sets, because the chart's type decides which sample is shown.
    if (Client.mainFrame.isEditing()) this.showSample();
  }

  override updateElement(set: PropertySet): void {
    if (!this.library) {
      this.waiting.push({ ...set }); // whoever made the definition goes on to use it
      return;
    }
    const { style, visible } = set;
    consume(this, set, properties);
    super.updateElement(set);
    const sizes = style ? (set['style'] as LibraryOptions) : {};
    // A new size shows only in a new drawing; other styles need none.
    if (this.wrap && typeof sizes === 'object' && (sizes['width'] || sizes['height'])) this.drawChart();
    if (visible !== undefined) this.visibilityChanged(Boolean(visible));
  }

  override attachEvents(names?: string[]): void {
    this.sendError = takeEvent(names, 'onError');
    this.sendOnSelect = takeEvent(names, 'onSelect');
    super.attachEvents(names);
  }

  // ---- Rows ----

  takeRows(update: RowDataUpdate): void {
    const { reset } = this;
    // Only a reset names columns. It replaces all rows and is drawn as a whole.
    if ('columns' in update) {
      // In the view editor the sample stays instead of real rows.
      if (Client.mainFrame.isEditing()) return;
      this.reset = update;
      this.isKept = true;
      return this.drawKept();
    }
    if (!reset) {
      // New rows are kept for the reset to come. Changes and removals by position are dropped, as
      // there are no rows yet that they could mean.
      if (!('pos' in update)) this.early.push(update.data);
      return;
    }
    // A position without a row is ignored; the table would have no such row either.
    if ('pos' in update && !reset.data[update.pos]) return;
    // The rows come first, since `changeTable` takes its cells from them.
    reset.data = applyWholeRows(reset.data, update, reset.columns.length);
    // There is no table of these rows yet, so nothing can be changed in place.
    if (this.isKept) return this.drawKept();
    this.changeTable(update);
    this.drawSoon();
  }

  /** The table on screen is changed in place. */
  private changeTable(update: Exclude<RowDataUpdate, RowReset>): void {
    const { reset, data: table } = this;
    // An update without `data` is a removal. Its position still fits the table, which hasn't lost
    // the row yet.
    if (!('data' in update)) return table!.removeRow(update.pos);
    // A new row is the last one: with three rows after the change, it is at 2.
    const pos = 'pos' in update ? update.pos : reset!.data.length - 1;
    // Made from the whole row, so an update that brings only some values still sets every cell
    // rightly.
    const cells = cellsOf(reset!, reset!.data[pos]!);
    if ('pos' in update) cells.forEach((cell, at) => table!.setCell(pos, at, cell));
    else table!.addRow(cells);
  }

  /** Draws all rows, as soon as there are some and somebody can see them. */
  private drawKept(): void {
    const { reset } = this;
    // `isKept` stays set here, so the next row, reset or showing of the chart tries again.
    if (!reset?.data.length || !this.canBeSeen()) return;
    const early = this.early.splice(0);
    // Early rows go behind those of the reset, in the order in which they came.
    for (const data of early) reset.data = applyWholeRows(reset.data, { data }, reset.columns.length);
    this.initChart(reset);
  }

  initChart(reset: RowReset): void {
    this.type ??= 'LineChart';
    // Tried apart from the drawing: if the rows can't be made into a table, the old drawing and
    // `isKept` stay as they are.
    const table = this.attempt('buildDataTable', () =>
      this.library!.arrayToDataTable(tableOf(reset, this.columnNames)),
    );
    if (!table) return;
    // From here on changes of rows go into the table.
    this.isKept = false;
    this.data = table;
    this.attempt('initChart', () => {
      const { type: chartType, options } = this;
      this.wrap = new this.library!.ChartWrapper({ chartType: chartType!, dataTable: table, options });
      // Listening starts before the drawing, and anew for each wrapper, as the listener belongs to
      // one.
      this.attachChartEvents(this.wrap);
      this.wrap.draw(this.domObj);
    });
  }

  private showSample(): void {
    const sample = sampleFor(this.type ?? 'LineChart');
    if (!sample) return;
    // A copy, because later changes write into `reset` and would alter the shared sample.
    this.reset = structuredClone(sample);
    this.initChart(this.reset);
  }

  // ---- Properties ----

  /** While the library's editor is open, what was chosen there is told instead of drawn. */
  private drawOrTell(name: 'type' | 'options'): void {
    if (!this.chartEditor) this.drawChart();
    else Client.mainFrame.sendEvents([changeOf(this, name, this[name])]);
  }

  changeChartType(type?: string): void {
    if (!type || type === this.type) return;
    // Remembered even without a wrapper; `initChart` uses it for the first drawing.
    this.type = type;
    this.attempt('changeChartType', () => {
      if (!this.wrap) return;
      this.wrap.setChartType(type);
      // Types differ in the columns they need, so in the view editor the sample changes along with
      // the type.
      const sample = Client.mainFrame.isEditing() ? sampleFor(type) : undefined;
      if (sample) {
        this.reset = structuredClone(sample);
        this.data = this.library!.arrayToDataTable(tableOf(sample));
        this.wrap.setDataTable(this.data);
      }
      this.drawOrTell('type');
    });
  }

  changeChartOptions(given: unknown): void {
    this.attempt('changeChartOptions', () => {
      // Inside the attempt, so options that can't be read are reported too.
      this.options = libraryOptions(given);
      if (!this.wrap) return;
      this.wrap.setOptions(this.options);
      this.drawOrTell('options');
    });
  }

  changeChartColumnNames(names: (string | undefined)[]): void {
    this.columnNames = [...(names ?? [])];
    this.attempt('changeChartColumnNames', () => {
      if (!this.wrap) return;
      names.forEach((name, at) => {
        // Names beyond the last column are ignored: with three columns, a fourth name has no
        // effect.
        if (name && at < this.data!.getNumberOfColumns()) this.data!.setColumnLabel(at, name);
      });
      if (!this.chartEditor) this.drawChart();
    });
  }

  // ---- Drawing ----

  drawChart(): void {
    const { chartEditor: editor } = this;
    // The user's choice in the library's editor is taken over. `chartEditor` is cleared last:
    // while it is set, the two changes are told by `drawOrTell`, which would otherwise call this
    // method again.
    if (editor) {
      this.wrap = editor.getChartWrapper();
      this.attachChartEvents(this.wrap);
      this.changeChartType(this.wrap.getChartType());
      this.changeChartOptions(this.wrap.getOptions());
      this.chartEditor = undefined;
    }
    // The wrapper may come from the editor, so it is given the current table before it draws.
    if (this.data) this.wrap?.setDataTable(this.data);
    if (this.canBeSeen()) this.wrap?.draw(this.domObj);
  }
  /** What is hidden is drawn once it shows. */
  private canBeSeen(): boolean {
    return this.isVisible() || Client.mainFrame.isEditing();
  }

  override onResize(event?: Event): void {
    this.drawChart();
    super.onResize(event);
  }
  override visibilityChanged(visible: boolean): void {
    super.visibilityChanged(visible);
    // Before the library has loaded there is nothing to draw; the waiting sets see to it later.
    if (!visible || !this.library) return;
    // Rows that were never drawn need a new wrapper. Otherwise the table is up to date, and only
    // the drawing lags behind.
    if (this.isKept) this.drawKept();
    else this.drawChart();
  }

  // ---- The user ----

  private attachChartEvents(wrapper: Wrapper): void {
    this.attempt('attachChartEvents', () =>
      this.library!.events.addListener(wrapper, 'select', () => this.onSelection()),
    );
  }

  private chart(): Chart | null | undefined {
    return this.wrap?.getChart();
  }

  private onSelection(): void {
    // Only the first selected item counts. After a selection is taken away the list is empty, and
    // nothing is told.
    const [selected] = this.chart()?.getSelection?.() ?? [];
    if (!selected || !pressCounts()) return;
    this.toldAt = performance.now();
    // The library leaves the row out when a whole column is selected; `onSelect` is then told with
    // a null row and `onNavigate` not at all.
    const { row = null, column = null } = selected;
    if (row !== null && this.reset?.events?.includes('onNavigate')) {
      const move = { cmd: 'goToPos', pos: row, type: 'navigate' };
      Client.mainFrame.sendEvents([eventOf(this, 'onNavigate', move)]);
    }
    if (this.sendOnSelect) Client.mainFrame.sendEvents([eventOf(this, 'onSelect', { row, column })]);
  }

  /** Takes the selection away, so that the next click on the same item selects it again. */
  private onBoxClick(): void {
    // If the library told the selection 5 ms ago, this click is the same one and adds nothing.
    // After more than 100 ms, or if nothing was ever told, the chart is asked here.
    if (performance.now() - (this.toldAt ?? -Infinity) > sameClick) this.onSelection();
    this.chart()?.setSelection?.([]);
  }

  /**
   * On failure it reports and gives undefined, which `initChart` takes as the sign to stop.
   */
  private attempt<R>(location: string, work: () => R): R | undefined {
    try {
      return work();
    } catch (error) {
      this.notifyError(location, error);
      return undefined;
    }
  }

  private notifyError(location: string, error: unknown): void {
    const { name, message } = error as Error;
    const failure: ChartFailure = { location, name, message };
    // If the server side doesn't listen for `onError`, the failure is reported as a fault of the
    // widget instead.
    if (this.sendError) Client.mainFrame.sendEvents([eventOf(this, 'onError', failure)]);
    else reportFault(this, `${location}: ${message}`);
  }

  // ---- The view editor ----

  showEditor(): void {
    if (!this.library || !this.wrap) return;
    const editor = new this.library.ChartEditor();
    this.library.events.addListener(editor, 'ok', () => {
      // Comes first, because it brings `type` and `options` up to date with the editor before both
      // go into the design.
      this.drawChart();
      changeDesign(this.id, 'type', this.type);
      changeDesign(this.id, 'options', JSON.stringify(this.options));
    });
    editor.openDialog(this.wrap, {});
    // From here until the next `drawChart`, changed types and options are told, not drawn.
    this.chartEditor = editor;
  }
}
publish({ GoogleCharts });
