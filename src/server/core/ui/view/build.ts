import { run } from '../../../../shared/coroutine.ts';
import { generateUID24 } from '../../../../shared/ids.ts';
import { isWaiting } from '../../../../shared/waiting-methods.ts';
import { isDataMap } from '../../kind.ts';
import { publishedName } from '../../namespace.ts';
import { warnOnce } from '../../process/log.ts';
import { raiseLater } from '../../process/turns.ts';
import type { Session } from '../../session/session.ts';
import { bagOf } from '../element/bag.ts';
import { addChild, mergeChildren } from '../element/build.ts';
import { nameChild } from '../element/tree.ts';
import { rawOf } from '../observe/interception.ts';
import type { Child } from '../rem-elem.ts';
import type { ShowOptions, View, ViewClass, ViewDefinition } from '../view.ts';

/** Fills a new view: its elements with their names and handlers, then rules and `onLoad`. */
export function buildView(
  view: View,
  app: Session,
  definition: ViewDefinition | undefined,
  options: ShowOptions | undefined,
): void {
  const viewClass = view.constructor as ViewClass;
  const className = publishedName(viewClass);
  const id = generateUID24();
  const requirements = { ...viewClass.requirements };
  Object.assign(view, {
    app,
    id,
    className,
    pid: className,
    requirements,
    elements: [],
    definedProperties: [],
  });
  app.eleMap[id] = view as View & Child;
  try {
    for (const { elements } of viewClass.designs) {
      if (view.elements.length) mergeChildren(view, elements);
      else for (const element of elements) addChild(view, element);
    }
    const dataMaps = connect(view, viewClass);
    if (options) view.takeOptions(options);
    view.applyDefaults(definition);
    for (const dataMap of dataMaps) dataMap['bindElements']?.();
    app.acs?.applyRules(view);
    const loading = view.onLoad(options);
    const idle = dataMaps.filter((dataMap) => dataMap['lack']);
    if (idle.length) tellLacks(view, idle, loading);
  } catch (error) {
    view.release(); // nobody gets to know the view, so nobody else could end it
    throw error;
  }
}

/** The log names the data maps that lack something still when `onLoad` has ended. */
function tellLacks(view: View, dataMaps: Child[], loading: unknown): void {
  const { app, className: screen } = view;
  const tell = (): void => {
    if (!app.eleMap[view.id]) return;
    for (const dataMap of dataMaps) {
      const lack = dataMap['lack'] as string | undefined;
      if (lack) warnOnce(lack, `${screen}.onLoad`, { sid: app.id, screen });
    }
  };
  if (isWaiting(loading)) run(loading, (_, error) => (error ? raiseLater(app, error) : tell()));
  else tell();
}

/**
 * Makes the named elements members of the view, and binds the events of its tree to its methods. Gives the data maps that
 * it meets.
 */
export function connect(view: View, { designs }: ViewClass): Child[] {
  const design = designs.at(-1);
  const dataMaps: Child[] = [];
  if (!design) return dataMaps;
  const { named, handlers } = design;
  const visit = (child: Child): void => {
    const raw = rawOf(child);
    const { name, elements } = raw as Child & { elements?: Child[] };
    const pid = raw['pid'] as string;
    if (name && named.get(name) === pid) nameChild(view, name, child);
    const events = handlers.get(pid);
    const isMap = isDataMap(raw);
    for (const event in events) raw[event] = (isMap ? hook : handler)(view, events[event]!);
    if (isMap) dataMaps.push(child);
    elements?.forEach(visit);
  };
  view.elements.forEach(visit);
  return dataMaps;
}

/**
 * Calls the view's method with the event and the element, or with all that a helper tells. A row's copy of the element
 * shares its handler; in a copy of the whole view it calls that copy.
 */
function handler(view: View, method: string): (content: unknown, ...more: unknown[]) => unknown {
  return function (this: { view?: View } | undefined, content: unknown, ...more: unknown[]): unknown {
    const owner = this?.view?.constructor === view.constructor ? this.view : view;
    return methodOf(owner, method).call(owner, content, ...(more.length ? more : [this])) as unknown;
  };
}

/** Calls the view's method with what the hook of a data map gets: the row and its element, the two positions. */
const hook =
  (view: View, method: string) =>
  (...args: unknown[]): unknown =>
    methodOf(view, method).apply(view, args) as unknown;

function methodOf(view: View, name: string): Function {
  const operation = bagOf(view)[name];
  if (typeof operation !== 'function') throw new Error(`${view.className} has no method ${name}`);
  return operation;
}
