import { generateUID24 } from '../../../../shared/ids.ts';
import { kindOf } from '../../kind.ts';
import { classNameOf } from '../../namespace.ts';
import type { Session } from '../../session/session.ts';
import { addChild, mergeChildren } from '../element/build.ts';
import { bagOf } from '../element/bag.ts';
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
  const self = view as { -readonly [P in keyof View]: View[P] };
  self.app = app;
  self.id = generateUID24();
  self.className = classNameOf(viewClass) ?? viewClass.name;
  self.pid = viewClass.designs.at(-1)?.id ?? self.className;
  self.requirements = { ...viewClass.requirements };
  self.elements = [];
  self.definedProperties = [];
  app.eleMap[view.id] = view as View & Child;

  for (const design of viewClass.designs) {
    if (design === viewClass.designs[0]) for (const element of design.elements) addChild(view, element);
    else mergeChildren(view, design.elements);
  }
  connect(view, viewClass);
  if (options) view.takeOptions(options);
  view.applyDefaults(definition);
  for (const element of everything(view)) if (kindOf(element) === 'datamap') element['bindElements']?.();
  app.acs?.applyRules(view);
  view.onLoad(options);
}

/** Makes the named elements members of the view and binds the events of its tree to its methods. */
function connect(view: View, { designs }: ViewClass): void {
  const names = designs.at(-1)?.names;
  if (!names) return;
  const byPid = new Map<string, Child>();
  for (const element of everything(view)) if (element['pid']) byPid.set(element['pid'] as string, element);
  for (const [name, pid] of names) {
    const element = byPid.get(pid);
    if (element) bagOf(view)[name] = element;
  }
  for (const { handlers } of designs) {
    for (const [pid, events] of handlers) {
      const element = byPid.get(pid);
      if (!element) continue;
      for (const [event, method] of Object.entries(events)) element[event] = handler(view, method);
    }
  }
}

/** Calls the view's method with the event and the element: a row's copy of the element shares its handler. */
function handler(view: View, method: string): (content: unknown) => unknown {
  return function (this: unknown, content: unknown): unknown {
    const operation = bagOf(view)[method];
    if (typeof operation !== 'function') throw new Error(`${view.className} has no method ${method}`);
    return operation.call(view, content, this) as unknown;
  };
}

/** All elements, data maps, timers and subviews of a view, down to the last. */
function* everything(parent: { elements?: Child[] }): Generator<Child> {
  for (const child of parent.elements ?? []) {
    yield child;
    yield* everything(child as { elements?: Child[] });
  }
}
