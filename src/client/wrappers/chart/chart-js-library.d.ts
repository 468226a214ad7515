/** What we use of the chart library, which brings no types. */
declare module 'chart.js' {
  // What a click has hit. The index counts within the data of one dataset, so for points it is not
  // the row: that is in the point's pos.
  interface Hit {
    _datasetIndex: number;
    _index: number;
  }
  interface KindDefaults {
    scale?: { ticks?: unknown };
    [option: string]: unknown;
  }
  class Chart {
    constructor(canvas: HTMLCanvasElement, config: { type: string; data: unknown; options: unknown });
    /** All that live. */
    static instances: Record<string, Chart>;
    static controllers: Record<string, unknown>;
    static defaults: { global: Record<string, unknown>; [kind: string]: KindDefaults };
    static platform: { disableCSSInjection: boolean };
    canvas: HTMLCanvasElement;
    /**
     * A redraw puts a new record here and then calls update(), which draws it.
     */
    data: { labels?: unknown[]; datasets: object[] };
    options: unknown;
    update(): void;
    resize(): void;
    destroy(): void;
    isDatasetVisible(index: number): boolean;
    getElementAtEvent(event: Event): Hit[];
  }
  export default Chart;
}
