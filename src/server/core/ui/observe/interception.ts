import { oncePerTurn } from '../../../../shared/next-turn.ts';

/** A change of one property of an observed object. */
export interface Change {
  name: string;
  object: object;
  oldValue?: unknown;
  type?: 'update';
}

export type ChangeCallback = (changes: Change[]) => void;

/** At most so many changed objects are reported in one turn. */
const perTurn = 100;

/** An element, which hears of the changes of its properties and of its style entries. */
export interface Owner {
  handleChanges: ChangeCallback;
  handleStyleChanges: ChangeCallback;
}

/**
 * What the framework keeps on an object for itself. Symbols stay out of loops and of JSON; weak maps instead would take
 * half of the time in which a screen opens.
 */
const inner = Symbol('inner');
const owner = Symbol('owner');
const observed = Symbol('observed');

interface Watched {
  /** The object behind its interception. */
  [inner]?: object;
  /** Whom its changes concern. */
  [owner]?: Owner;
  /** On elements: changes are to be noticed. */
  [observed]?: boolean;
}

/** The object behind its interception; any other object is its own. */
export const rawOf = <T extends object>(object: T): T =>
  ((object as Watched)[inner] as T | undefined) ?? object;

/** Records writes and deletes of element properties and style entries, for all sessions of the process. */
export const proxyHandler = {
  /** Changed objects with the names of their changed properties, in the order of the first change. */
  changedObjs: new Map<object, Set<string>>(),

  handleChange(target: object, name: string | symbol, value: unknown): void {
    if (typeof name === 'symbol' || typeof value === 'function' || !isWatched(target)) return;
    if (!Object.is((target as Record<string, unknown>)[name], value)) record(target, name);
  },

  sendChanges(): void {
    const { changedObjs } = proxyHandler;
    let left = perTurn;
    try {
      for (const [object, names] of changedObjs) {
        if (!left--) break;
        changedObjs.delete(object);
        if (isWatched(object)) tell(object, names);
      }
    } finally {
      if (changedObjs.size) planSending(); // also after an error: other sessions wait in the same list
    }
  },

  set(target: object, name: string | symbol, value: unknown): boolean {
    proxyHandler.handleChange(target, name, value);
    return Reflect.set(target, name, value); // with a receiver the write would be recorded a second time, as a definition
  },

  deleteProperty(target: object, name: string | symbol): boolean {
    proxyHandler.handleChange(target, name, undefined);
    return Reflect.deleteProperty(target, name);
  },

  defineProperty(target: object, name: string | symbol, description: PropertyDescriptor): boolean {
    if (typeof name === 'string' && isWatched(target)) record(target, name);
    return Reflect.defineProperty(target, name, description);
  },
};

const planSending = oncePerTurn(() => proxyHandler.sendChanges());

/** Hears of every change at once, for those who observe an element for reasons of their own. */
export const noticed = { change(_object: object): void {} };

function record(target: object, name: string): void {
  noticed.change(target);
  const names = proxyHandler.changedObjs.get(target);
  if (names) names.add(name);
  else proxyHandler.changedObjs.set(target, new Set([name]));
  planSending();
}

function tell(object: object, names: Set<string>): void {
  const element = (object as Watched)[owner]!;
  const changes = Array.from(names, (name) => ({ name, object }));
  if (rawOf(element) === object) element.handleChanges(changes);
  else element.handleStyleChanges(changes);
}

/** The object with its writes and deletes intercepted: an element, or the style of one. */
export function intercept<T extends object>(object: T, element?: object): T {
  const watched = object as Watched;
  const proxy = new Proxy(object, proxyHandler) as T;
  watched[inner] = object;
  watched[owner] = (element as Watched | undefined)?.[owner] ?? (proxy as unknown as Owner);
  return proxy;
}

export const isObserved = (element: object): boolean => (element as Watched)[observed] === true;

export function setObserved(element: object, on: boolean): void {
  (element as Watched)[observed] = on;
}

const isWatched = (object: object): boolean => isObserved((object as Watched)[owner]!);
