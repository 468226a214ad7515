import { prepare } from '../../shared/waiting-methods.ts';

/** What the server side knows as `App`: its classes by name, and the process-wide state. */
export const App: Record<string, unknown> = {};

const names = new WeakMap<object, string>();

/** The name under which a class is known; its own `name` does not survive a build. */
export const classNameOf = (value: object): string | undefined => names.get(value);

export function publishedName(value: Function): string {
  const name = classNameOf(value);
  if (name === undefined)
    throw new Error(
      `${value.name} is not published: its file has to end with publish('${value.name}', ${value.name})`,
    );
  return name;
}

/** A class with something to do once it has its name. */
interface Publishable {
  published?(name: string): void;
}

/** Turns a class's star methods into waiting methods. */
export function prepareClass(value: Function): void {
  prepare(
    value.prototype as object,
    (self: { app?: { id: string }; id?: string }) => self.app?.id ?? self.id,
  );
  prepare(value, (_, [app]) => (app as { id?: string } | undefined)?.id);
}

/**
 * Makes a class known under a name with dots between the levels, and prepares it. A name that is taken keeps its
 * class.
 */
export function publish(name: string, value: object): void {
  if (typeof value === 'function') prepareClass(value);
  const levels = name.split('.');
  const last = levels.pop()!;
  let at = App;
  for (const [i, level] of levels.entries()) {
    at = (at[level] ??= {}) as Record<string, unknown>;
    names.set(at, levels.slice(0, i + 1).join('.'));
  }
  const taken = Object.hasOwn(at, last) ? at[last] : undefined;
  if (taken === undefined) at[last] = value;
  else if (typeof value === 'function' && typeof taken !== 'function')
    throw new Error(`No class can be called ${name}: there are others whose names begin with "${name}."`);
  names.set(value, name);
  (value as Publishable).published?.(name);
}

/**
 * Finds what was published under a name, or nothing. Names come from outside, so neither prototypes nor the process's
 * state, which lies on `App` too, take part.
 */
export function getClassByName(name: string): unknown {
  let at: unknown = App;
  for (const level of name.split('.')) {
    if (typeof at !== 'object' || !Object.hasOwn(at!, level)) return undefined;
    at = (at as Record<string, unknown>)[level];
    if (!names.has(at as object)) return undefined;
  }
  return at;
}
