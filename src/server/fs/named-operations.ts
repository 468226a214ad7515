import { run, settled } from '../../shared/coroutine.ts';
import { answers, type FileOperations, type Operation, type ResultOf } from '../../shared/files/contract.ts';

type Answer<O extends Operation> = (typeof answers)[O] extends 'error'
  ? (error?: unknown) => void
  : (typeof answers)[O] extends 'value'
    ? (value?: ResultOf<O>, error?: unknown) => void
    : (value: ResultOf<O>) => void;

type WithCallback = {
  [O in Operation]: (...args: [...Required<Parameters<FileOperations[O]>>, Answer<O>]) => void;
};

interface Performer {
  perform(operation: Operation, ...args: unknown[]): Promise<unknown>;
}

class Named {}

/** Every operation as a method that takes a callback last and answers it in the operation's own shape. */
export const NamedOperations = Named as new () => WithCallback;

for (const operation of Object.keys(answers) as Operation[]) {
  const hasValue = answers[operation] !== 'error';
  const method = function (this: Performer, ...args: unknown[]): void {
    const done = args.pop() as (...answer: unknown[]) => void;
    run(settled(this.perform(operation, ...args)), (value, error) => {
      if (!hasValue) done(error);
      else if (error) done(undefined, error);
      else done(value);
    });
  };
  Object.defineProperty(Named.prototype, operation, { value: method, writable: true, configurable: true });
}
