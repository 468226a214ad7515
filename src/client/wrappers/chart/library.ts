import Chart from 'chart.js';

/** Its rules stand in the widget's sheet. */
Chart.platform.disableCSSInjection = true;

export { Chart };

/** The kinds that the library draws. */
export const kinds = (): string[] => Object.keys(Chart.controllers);

const fonts = ['defaultFontColor', 'defaultFontFamily', 'defaultFontSize', 'defaultFontStyle'];

/** Some options count for every chart that the page draws from now on. */
export function setDefaults(type: string | undefined, options: Record<string, unknown>): void {
  const { defaults } = Chart;
  for (const name of fonts) if (options[name]) defaults.global[name] = options[name];
  const ticks = (options['scale'] as { ticks?: unknown } | undefined)?.ticks;
  const scale = type && Object.hasOwn(defaults, type) ? defaults[type]!.scale : undefined;
  if (ticks && scale) scale.ticks = ticks;
}
