/**
 * The screens of a session, one over the other. The functions here give the new stack at once, and what has to happen in
 * its course; whoever runs these effects finds screens by themselves, never by a place that may have changed.
 */

/** What the navigation itself reads of the options with which a screen opens. */
export interface NavOptions {
  /** A top-level page: it has no way back, and opening it again shows the one that is there. */
  root?: boolean;
  /** Opens over everything, in a box of its own or with `modal` as a full page. */
  popup?: boolean;
  modal?: boolean;
  autoclose?: boolean;
  /** The id of the screen that hears of the end, in place of the one below. */
  owner?: string;
  /** What goes from below the new page once that shows: all, so many screens, or those above the named one. */
  remove?: boolean | number | string | object;
  animate?: boolean;
  /** false: the page shows at once. */
  wait?: boolean;
  title?: string;
}

export interface Entry<V> {
  readonly view: V;
  readonly kind: 'page' | 'popup';
  readonly nav: NavOptions;
}
export type Stack<V> = readonly Entry<V>[];

/** `after` is in milliseconds; without it the effect belongs to this moment. */
export type Effect<V> =
  /** The uncovered screen hears which one has closed. */
  | { do: 'tell'; view: V; closed: V }
  | { do: 'show'; page: V; animate: boolean; after: number; title: string | undefined }
  | { do: 'close'; views: V[]; after: number };

export interface Step<V> {
  stack: Stack<V>;
  effects: Effect<V>[];
}

/** Milliseconds until a new page shows, in which it is built. */
const showAfter = 100;
/** What a change of page takes, with and without its animation. */
const changeTakes = 500;
const plainChangeTakes = 100;

export const topPage = <V>(stack: Stack<V>): Entry<V> | undefined =>
  stack.findLast(({ kind }) => kind === 'page');

/** How a page comes to the front. */
export function show<V>({ view, nav }: Entry<V>): Effect<V> & { do: 'show' } {
  const { animate, wait, title } = nav;
  return { do: 'show', page: view, animate: animate !== false, after: wait === false ? 0 : showAfter, title };
}

/** @param kept the place of the last screen that stays below the new one; absent when all stay */
export function push<V>(stack: Stack<V>, entry: Entry<V>, kept = stack.length - 1): Step<V> {
  if (entry.kind === 'popup') return { stack: [...stack, entry], effects: [] };
  // The first page has nothing to move away.
  const shown = { ...show(entry), ...(stack.length ? {} : { after: 0 }) };
  const after = shown.after + (shown.animate ? changeTakes : plainChangeTakes);
  const { stack: left, effects } = remove([...stack, entry], kept, after);
  return { stack: left, effects: [shown, ...effects] };
}

/** Goes back to the screen at a place. Only the uppermost of those that close is told of. */
export function pop<V>(stack: Stack<V>, place: number): Step<V> {
  const [uncovered, top] = [stack[place]!, stack.at(-1)!];
  const left = stack.slice(0, place + 1);
  const [page, former] = [topPage(left), topPage(stack)];
  const effects: Effect<V>[] = [];
  if (top.nav.owner === undefined) effects.push({ do: 'tell', view: uncovered.view, closed: top.view });
  const changes = page && page !== former;
  if (changes) effects.push({ ...show(page), animate: top.nav.animate !== false, after: 0 });
  effects.push(...close(stack.slice(place + 1), changes ? changeTakes : 0));
  return { stack: left, effects };
}

/** The upper ones first. */
function close<V>(gone: Stack<V>, after: number): Effect<V>[] {
  const views = gone.map(({ view }) => view).toReversed();
  return views.length ? [{ do: 'close', views, after }] : [];
}

/** Closes the screens between the one at a place (-1: from the bottom) and the top. */
export function remove<V>(stack: Stack<V>, kept: number, after = 0): Step<V> {
  const gone = stack.slice(kept + 1, -1);
  return { stack: stack.filter((entry) => !gone.includes(entry)), effects: close(gone, after) };
}

/** Counts down from a place: by the number that a caller gives, if it is one, never below `lowest`. */
export function below(place: number, count: unknown, lowest: number): number {
  const number = Number.parseInt(String(count), 10);
  return Math.max(number > 0 ? place - number : place, lowest);
}
