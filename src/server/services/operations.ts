import { settled, type Resumer, type Waiting } from '../../shared/coroutine.ts';
import { prepare } from '../../shared/waiting-methods.ts';

/**
 * Operations of outside services that are made from a table. They start when they are called, as waiting methods do; their
 * callback stands behind the last argument that the caller gives, also when he leaves some out.
 */
export type Operation<Arguments extends unknown[], Result> = {
  (...args: Arguments): Waiting<Result>;
  (...args: Arguments extends unknown[] ? [...Arguments, Resumer<Result>] : never): Waiting<Result>;
};

/** An argument that may be left out, for the end of a list of arguments. */
export type Maybe<Value> = [] | [value: Value | null | undefined];

interface Owner {
  app?: { id: string } | undefined;
}

const calls = {
  *start(_owner: Owner, work: () => Promise<unknown>): Waiting<unknown> {
    return yield* settled(work());
  },
};
prepare(calls, (_, [owner]) => (owner as Owner).app?.id);

/** Starts the work and gives its outcome to the callback, else to whoever waits for it. */
export function start<T>(owner: object, work: () => Promise<T>, done?: Resumer<T>): Waiting<T> {
  const prepared = calls as unknown as { start(...args: unknown[]): Waiting<T> };
  return prepared.start(owner, work, done);
}

/** Takes the callback from behind the arguments. */
const takeCallback = (args: unknown[]): Resumer<any> | undefined =>
  typeof args.at(-1) === 'function' ? (args.pop() as Resumer<any>) : undefined;

type Run<Self> = (self: Self, name: string, args: unknown[], done?: Resumer<any>) => Waiting<unknown>;

/** Gives a class operations of these names; `run` does the work of them all. */
export function defineOperations<Self extends object>(
  owner: { prototype: Self },
  names: Iterable<string>,
  run: Run<Self>,
): void {
  for (const name of names) {
    const value = function (this: Self, ...args: unknown[]): Waiting<unknown> {
      const done = takeCallback(args);
      return run(this, name, args, done);
    };
    Object.defineProperty(owner.prototype, name, { value, writable: true, configurable: true });
  }
}

/** A base class that has such operations; their types are told apart from their work. */
export function withOperations<Operations, Self extends object = object>(
  names: Iterable<string>,
  run: Run<Self>,
): new () => Operations {
  class Operated {}
  defineOperations(Operated as unknown as { prototype: Self }, names, run);
  return Operated as new () => Operations;
}
