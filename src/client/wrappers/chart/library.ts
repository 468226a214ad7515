import Chart from 'chart.js';

/** Its rules stand in the widget's sheet. */
Chart.platform.disableCSSInjection = true;

export { Chart };

/** Draws a chart. One that the library refuses has begun to listen by then, and would fail at every move of the mouse. */
export function makeChart(canvas: HTMLCanvasElement, type: string, data: object, options: object): Chart {
  try {
    return new Chart(canvas, { type, data, options });
  } catch (error) {
    for (const chart of Object.values(Chart.instances)) {
      if (chart.canvas !== canvas) continue;
      chart.data = { datasets: [] }; // it can't release series that it hasn't drawn
      chart.destroy();
    }
    throw error;
  }
}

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
