import { nextTurn } from '../../../../shared/next-turn.ts';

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

/** Intercepted object to the object itself. */
const inner = new WeakMap<object, object>();

/** Who hears of an object's changes. Kept beside the objects, which travel and are copied. */
const listeners = new WeakMap<object, ChangeCallback>();

/** The object behind its interception; any other object is its own. */
export const rawOf = <T extends object>(object: T): T => (inner.get(object) as T | undefined) ?? object;

/** Records writes and deletes of element properties and style entries, for all sessions of the process. */
export const proxyHandler = {
  /** Changed objects with the names of their changed properties, in the order of the first change. */
  changedObjs: new Map<object, Set<string>>(),

  handleChange(target: object, name: string | symbol, value: unknown): void {
    if (typeof name === 'symbol' || typeof value === 'function' || !listeners.has(target)) return;
    if ((target as Record<string, unknown>)[name] === value) return;
    proxyHandler.record(target, name);
  },

  record(target: object, name: string): void {
    const { changedObjs } = proxyHandler;
    let names = changedObjs.get(target);
    if (!names) {
      if (!changedObjs.size) nextTurn(() => proxyHandler.sendChanges());
      changedObjs.set(target, (names = new Set()));
    }
    names.add(name);
  },

  sendChanges(): void {
    const { changedObjs } = proxyHandler;
    let left = perTurn;
    for (const [object, names] of changedObjs) {
      if (!left--) return nextTurn(() => proxyHandler.sendChanges());
      changedObjs.delete(object);
      listeners.get(object)?.(Array.from(names, (name) => ({ name, object })));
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
    if (typeof name === 'string' && listeners.has(target)) proxyHandler.record(target, name);
    return Reflect.defineProperty(target, name, description);
  },
};

/** The object with its writes and deletes intercepted. */
export function intercept<T extends object>(object: T): T {
  const proxy = new Proxy(object, proxyHandler) as T;
  inner.set(proxy, object);
  return proxy;
}

export function listen(object: object, callback: ChangeCallback): void {
  listeners.set(rawOf(object), callback);
}

export function unlisten(object: object): void {
  listeners.delete(rawOf(object));
}
