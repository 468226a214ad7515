import type { ChartJs } from '../chart/chart-js.ts';
import { make, type OptionsEditor, type Subject, type Tab } from './editor.ts';
import type { Options } from './option-rows.ts';

const dataset = 'chart-dataset-';

const placeOf = (tab: string): number | undefined =>
  tab.startsWith(dataset) ? Number(tab.slice(dataset.length)) : undefined;

/** The options of a chart. What kind it is shows at once, and comes back when the designer cancels. */
export function chartSubject(widget: ChartJs, editor: () => OptionsEditor): Subject {
  const { library } = widget.constructor as typeof ChartJs;
  const { defaults } = library.Chart;
  let tempOptions: Record<string, Options> = {};
  let tempData: Options[] = [];
  let currentChartType = widget.type;

  const datasets = (): Options[] => widget.chartData?.datasets ?? [];
  const typeOptions = (): Options | undefined =>
    widget.type && Object.hasOwn(defaults, widget.type) ? defaults[widget.type] : undefined;

  const selector = make(
    'select',
    { id: 'chart-types' },
    ...library.kinds().map((kind) => make('option', {}, kind)),
  );
  selector.value = widget.type ?? '';
  selector.addEventListener('change', () => {
    widget.changeChartType(selector.value);
    editor().select('chart-type');
    updateTabbarLabel();
  });
  const updateTabbarLabel = (): void => {
    for (const node of editor().tabbar.querySelectorAll(`[id^="${dataset}"]`)) node.remove();
    editor().updateTabs();
  };

  const global: Tab = {
    id: 'chart-global-options',
    content: ['Global settings '],
    className: 'widget-editor-global-tab',
    catalogue: () => defaults.global,
  };
  const type: Tab = {
    id: 'chart-type',
    content: ['Chart type ', selector],
    className: 'widget-editor-type-tab',
    catalogue: typeOptions,
  };
  const ownOptions = (): Options => (tempOptions[widget.type ?? ''] ??= {});

  return {
    widget,
    product: 'Chart.js',
    documentation: 'https://www.chartjs.org/docs/2.9.4/',
    holders: ['confirm-button-div', 'cancel-but-div'],
    sections: [
      ['animation', 'Animation'],
      ['animationSteps', 'Animation'],
      ['showScale', 'Scale'],
      ['scaleShowGridLines', 'Scale'],
      ['scaleBeginAtZero', 'Scale'],
      ['scaleShowLine', 'Scale'],
      ['scaleShowLabelBackdrop', 'Scale'],
      ['pointColor', 'Point'],
      ['pointLabelFontFamily', 'Point'],
      ['pointDot', 'Point'],
      ['showTooltips', 'Tooltip'],
      ['angleLineColor', 'Angle line'],
      ['datasetStroke', 'Dataset'],
      ['legendTemplate', 'Legend'],
      ['segmentShowStroke', 'Segment'],
      ['bezierCurve', 'Bezier'],
      ['barShowStroke', 'Bar'],
    ],
    takesRecords: false,
    otherwise: 'top',
    tabs: () => [
      global,
      type,
      ...datasets().map((series, at) => ({
        id: dataset + at,
        content: [
          'Serie ',
          make('div', { class: 'widget-editor-dataset-label' }, String(series['label'] ?? '')),
        ],
        className: 'widget-editor-dataset-tab',
        catalogue: () => datasets()[at],
      })),
    ],
    firstTab: () => type.id,
    firstTitle: (tab) => (placeOf(tab) === undefined ? '' : 'General options'),
    valueOf(tab, name) {
      const place = placeOf(tab);
      return place === undefined ? (ownOptions()[name] ?? widget.options[name]) : tempData[place]?.[name];
    },
    keep(tab, name, value) {
      const place = placeOf(tab);
      if (place === undefined) ownOptions()[name] = value;
      else (tempData[place] ??= {})[name] = value;
    },
    commit() {
      const old = (widget.options['datasets'] ?? []) as (Options | undefined)[];
      const length = Math.max(old.length, datasets().length);
      const own = Array.from({ length }, (_, at) => ({ ...old[at], ...tempData[at] }));
      widget.options = { ...widget.options, ...ownOptions(), datasets: own };
      currentChartType = widget.type;
      return [
        ['type', widget.type],
        ['options', JSON.stringify(widget.options)],
      ];
    },
    forget() {
      [tempOptions, tempData] = [{}, []];
    },
    cancel() {
      widget.changeChartType(currentChartType);
    },
  };
}
