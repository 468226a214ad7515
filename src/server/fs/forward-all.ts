import { answers, type FileOperations, type Operation } from '../../shared/files/contract.ts';

/** A storage that hands every operation on under its own name; its maker replaces those that it does itself. */
export function forwardAll(
  send: (operation: Operation, args: unknown[]) => Promise<unknown>,
): FileOperations {
  const operations = Object.keys(answers) as Operation[];
  return Object.fromEntries(
    operations.map((operation) => [operation, (...args: unknown[]) => send(operation, args)]),
  ) as unknown as FileOperations;
}
