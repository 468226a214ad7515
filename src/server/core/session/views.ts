import { kindOf } from '../kind.ts';
import { getClassByName } from '../namespace.ts';
import type { RemElem } from '../ui/rem-elem.ts';
import type { ShowOptions, View, ViewClass, ViewDefinition } from '../ui/view.ts';
import type { Session } from './session.ts';

export function show<V extends View>(session: Session, viewClass: ViewClass<V>, options?: ShowOptions): V {
  session.defineStyle();
  const view = new viewClass(session, undefined, options);
  if (!view.closedBeforeOpening) session.views.push(view);
  session.analytics.logEvent({
    eleId: view.pid,
    eleName: view.className,
    eleType: 'page',
    eventName: 'analytics_show',
    parentViewId: view.pid,
  });
  view.show(options);
  return view;
}

export function createView(session: Session, definition: string | ViewDefinition): View {
  const name = typeof definition === 'string' ? definition : definition.class;
  const viewClass = getClassByName(name);
  if (typeof viewClass !== 'function' || kindOf(viewClass.prototype) !== 'view') {
    throw new Error(`There is no view class ${name}`);
  }
  return new (viewClass as ViewClass)(session, typeof definition === 'string' ? undefined : definition);
}

/** The session's single instance of a class: a screen is opened with it, a database only made. */
export function getDefaultInstance(
  session: Session,
  name: string,
  options?: ShowOptions,
): object | undefined {
  const known = session.defaultInstance[name];
  if (known) return known;
  const found = getClassByName(name);
  if (typeof found !== 'function') return undefined;
  if (kindOf(found.prototype) === 'database') {
    return (session.defaultInstance[name] = new (found as new (app: Session) => object)(session));
  }
  const view = session.show(found as ViewClass, options);
  // One that has closed itself while it opened makes room for the next.
  if (session.eleMap[view.id]) session.defaultInstance[name] = view;
  return view;
}

export function getElementsByPid(session: Session, pid: string): (View | RemElem)[] {
  const found: (View | RemElem)[] = [];
  for (const view of session.views) view.getElementsByPid(pid, found);
  return found;
}

/** Tells everything that shows documents, in the session and in its screens, that one has changed. */
export function handleDocUpdate(session: Session, doc: object): void {
  for (const value of Object.values(session)) {
    const kind = kindOf(value);
    if (kind === 'document' || kind === 'collection') {
      (value as { handleDocUpdate(doc: object): void }).handleDocUpdate(doc);
    }
  }
  for (const view of [...session.views]) view.handleDocUpdate(doc);
}
