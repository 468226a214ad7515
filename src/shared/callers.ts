/**
 * Who has waited for what failed. A wait cuts the stack: an error that comes after one tells only of the other side. So each
 * wait that an error ends adds the methods that have waited there, and nothing is paid for as long as all goes well.
 */
const waits = new WeakMap<object, Error[]>();

/** Callers that an error keeps: it may reach all who have waited for the same thing. */
const most = 10;

/** Adds those who wait at this place, or have done so at the given one. */
export function addCallers(error: unknown, place = new Error('Waited here')): void {
  if (typeof error !== 'object' || error === null) return;
  const places = waits.get(error) ?? [];
  if (places.length < most) waits.set(error, [...places, place]);
}

/** What carries waiting methods stands between any two of them. */
const carriers =
  /<anonymous>|\bnode:|[\\/]shared[\\/](?:callers|coroutine|next-turn|trigger|waiting-methods)\.ts/;

/** The methods that have waited, as lines of a stack, the innermost first; behind them those of further places. */
export function callersOf(error: unknown, further: readonly Error[] = []): string[] {
  const places = [...(waits.get(Object(error) as object) ?? []), ...further];
  const lines = places.flatMap(({ stack = '' }) => {
    const frames = stack.split('\n').slice(1);
    const resumed = frames.findIndex((frame) => /\bgoOn\b/.test(frame)); // below stands whoever has answered
    return resumed < 0 ? frames : frames.slice(0, resumed);
  });
  return [...new Set(lines)]
    .filter((line) => !carriers.test(line))
    .map((line) => line.trim().replace(/^at /, ''));
}

/** Of such lines, those of the app; all where nothing tells them apart. */
export function inApp(callers: string[]): string[] {
  const own = callers.filter((line) => !/[\\/]src[\\/]server[\\/]/.test(line));
  return own.length ? own : callers;
}
