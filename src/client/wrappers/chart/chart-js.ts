import type { ChartClick, ChartJs as Properties } from '../../../shared/widgets/wrappers/chart-js.ts';
import type { RowDataUpdate, RowValues } from '../../../shared/wire/row-data.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../../runtime/element/element.ts';
import { pressCounts } from '../../runtime/frame/touches.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { takeEvent } from '../../ui/events.ts';
import { libraryOptions, type LibraryOptions } from '../../ui/library-options.ts';
import { openOptionsEditor } from '../../ui/options-editor.ts';
import { later, owned } from '../../runtime/element/owned.ts';
import { ownClass } from '../../ui/own-class.ts';
import { eventOf } from '../../ui/report.ts';
import { reportFault } from '../../runtime/element/report-fault.ts';
import { applyWholeRows } from '../../ui/rows.ts';
import { soon } from '../../ui/soon.ts';
import { chartData, drawnOptions, mergeOptions, shapeOf, type ChartData, type Point } from './chart-data.ts';
import { Chart, kinds, makeChart, setDefaults } from './library.ts';
import { sampleFor } from './samples.ts';

/** ms after which the first drawing comes, when the canvas has its size, and a drawing for another size. */
const layoutTime = 50;
const resizeTime = 100;

const properties: PropertyTable<ChartJs, Properties & { data: RowDataUpdate }> = {
  data(widget, update) {
    widget.takeRows(update);
  },
  type(widget, type) {
    widget.changeChartType(type);
  },
  options(widget, options) {
    widget.changeChartOptions(options);
  },
  className: ownClass('chart-js'),
};

/** Draws the rows of a data map as a chart. */
export class ChartJs extends Element {
  /** For the editor of its options, which comes in a script of its own. */
  static library = { Chart, kinds };

  declare canvas: HTMLCanvasElement;
  /** Absent until the first drawing. */
  declare chart?: Chart | undefined;
  declare type?: string;
  /** All options ever given, merged; `datasets` has those of each series. */
  declare options: LibraryOptions;
  /** Absent until the first rows have come. */
  declare columns?: string[];
  declare rows: RowValues[];
  declare chartData?: ChartData;
  /** The kind and the options of the chart that was last drawn. */
  declare drawnWith?: { type: string; options: LibraryOptions };
  declare sendClick: boolean;
  /** A data map has sent the rows, and can be moved to one. */
  declare isBound?: boolean;
  /** The canvas has its size, so whatever changes is drawn at once. */
  declare isLaidOut?: boolean;
  /** A drawing for a new size waits. */
  declare resizes?: boolean;
  declare redrawSoon: () => void;

  override build(definition: WidgetDefinition): void {
    Object.assign(this, { options: {}, rows: [] });
    this.redrawSoon = soon(this, () => this.redraw());
    this.domObj = document.createElement('div');
    this.domObj.className = 'chart-js';
    this.canvas = document.createElement('canvas');
    this.domObj.append(this.canvas);
    this.parent.appendChildObject(this, this.domObj);
    this.sendClick = takeEvent(definition.events, 'onClick');
    this.updateElement(definition);
    this.attachEvents(definition.events);
    this.canvas.addEventListener('click', (event) => this.onCanvasClick(event));
    owned(this, () => this.chart?.destroy());
    if (Client.mainFrame.isEditing()) this.takeRows(sampleFor(this.type));
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }

  // ---- Data ----

  takeRows(update: RowDataUpdate): void {
    const isReset = 'columns' in update;
    if (isReset) {
      this.columns = update.columns;
      this.isBound = update.events?.includes('onNavigate') ?? false;
    }
    if (!this.columns) return;
    // The columns of points have no labels that a row could lack in front.
    const length = shapeOf(this.type) === 'series' ? this.columns.length : 0;
    this.rows = applyWholeRows(this.rows, update, length);
    if (this.chart) this.redrawSoon();
    else if (isReset) later(this, layoutTime, () => this.drawFirst());
  }

  /** The series of the same place stay the same records: the library keeps in them which of them the user has hidden. */
  private readData(): ChartData {
    const own = this.options['datasets'] as LibraryOptions[] | undefined;
    const data = chartData(this.type, this.columns ?? [], this.rows, own);
    const old = this.chartData?.datasets ?? [];
    data.datasets.forEach((series, at) => (data.datasets[at] = Object.assign(old[at] ?? {}, series)));
    return (this.chartData = data);
  }

  // ---- Drawing ----

  private drawFirst(): void {
    this.isLaidOut = true;
    if (!this.chart) this.drawChart();
  }

  /** Ends the chart. Series that the user has hidden stay so in the next one. */
  private release(chart: Chart): void {
    this.chartData!.datasets.forEach((series, at) => {
      const isHidden = !chart.isDatasetVisible(at);
      if (isHidden !== Boolean(series['hidden'])) series['hidden'] = isHidden;
    });
    chart.destroy();
    this.chart = undefined;
  }

  drawChart(): void {
    if (this.chart) this.release(this.chart);
    const { type, options, drawnWith } = this;
    if (!type || !this.columns) return;
    try {
      this.make(type, options);
    } catch (error) {
      reportFault(this, `The chart can't be drawn: ${(error as Error).message}`);
      const former = drawnWith ?? (kinds().includes(type) && { type, options: {} });
      if (!former) return;
      Object.assign(this, former);
      this.make(former.type, former.options);
    }
  }

  private make(type: string, options: LibraryOptions): void {
    const { canvas } = this;
    if (!kinds().includes(type)) throw new Error(`there is no kind "${type}"`);
    const { offsetWidth: width, offsetHeight: height } = canvas;
    if (width && height) Object.assign(canvas, { width, height });
    const kind = type === 'scatter' ? 'line' : type;
    this.chart = makeChart(canvas, kind, this.readData(), drawnOptions(type, options));
    this.drawnWith = { type, options: structuredClone(options) };
  }

  private redraw(): void {
    if (!this.chart) return;
    this.chart.data = this.readData();
    this.chart.update();
  }

  changeChartType(type: string | undefined): void {
    if (type === this.type) return;
    if (type === undefined) delete this.type;
    else this.type = type;
    if (this.columns && Client.mainFrame.isEditing()) {
      const sample = sampleFor(type);
      Object.assign(this, { columns: sample.columns, rows: sample.data });
    }
    if (this.isLaidOut) this.drawChart();
  }

  changeChartOptions(given: LibraryOptions | string): void {
    let options: LibraryOptions;
    try {
      options = libraryOptions(given);
    } catch (error) {
      return reportFault(this, (error as Error).message);
    }
    setDefaults(this.type, options);
    this.options = structuredClone(this.options);
    mergeOptions(this.options, options);
    if (this.isLaidOut) this.drawChart();
  }

  private fit(): void {
    if (this.resizes) return;
    this.resizes = true;
    later(this, resizeTime, () => {
      this.resizes = false;
      this.chart?.resize();
    });
  }
  override onResize(event?: Event): void {
    super.onResize(event);
    this.fit();
  }
  override visibilityChanged(visible: boolean): void {
    super.visibilityChanged(visible);
    if (visible) this.fit();
  }

  showEditor(): void {
    openOptionsEditor(this);
  }

  // ---- The user ----

  private onCanvasClick(event: MouseEvent): void {
    if (!this.sendClick || !this.isBound || !this.chart || !pressCounts(event)) return;
    const [hit] = this.chart.getElementAtEvent(event);
    const content: ChartClick = { event: this.saveEvent(event) };
    if (hit) {
      const { _datasetIndex: dataset, _index: index } = hit;
      const point = this.chartData!.datasets[dataset]!.data[index] as Partial<Point> | null;
      const pos = this.chartData!.shape === 'points' ? point!.pos! : index;
      const move = { cmd: 'goToPos', pos, type: 'navigate' };
      Client.mainFrame.sendEvents([eventOf(this, 'onNavigate', move)]);
      Object.assign(content, { dataset, pos });
    }
    Client.mainFrame.sendEvents([eventOf(this, 'onClick', content)]);
  }
}
publish({ ChartJs });
