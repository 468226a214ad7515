import { answers, type Operation, type StorageKind } from './contract.ts';

/**
 * The file operations of an app that runs inside the launcher. The app's window posts a request to the launcher's window,
 * which carries the operation out on the phone and answers with what the operation's callback received. Requests may
 * overlap; `cbId` matches an answer to its request.
 */

export const fileHandler = 'device-shelldriverhandler';

export interface ShellRequest {
  obj: typeof fileHandler;
  id: 'exec';
  cnt: {
    /** The driver that asks: the launcher keeps one storage for each. */
    nid: string;
    /** The operation. */
    cid: string;
    /** The operation's arguments, and last the number of its callback. */
    args: unknown[];
  };
}

/** What reaches the driver, under the id `fileHandler` followed by its `nid`, as the content of an event "CB". */
export interface ShellAnswer {
  result: { cbId: number; args: unknown[] };
}

/** How files and folders travel among the arguments. A text is always written and read as UTF-8. */
export type ShellObject =
  | { _t: 'File'; path: string; type: StorageKind; id?: string }
  | { _t: 'Directory'; path: string; type: StorageKind };

/** Operations that the launcher does not carry out. */
export const refusedByShell = 'Method not supported inside shell';

/** The result of an operation, out of the arguments of its answer; a text in the place of the error is raised. */
export function resultOf(operation: Operation, args: readonly unknown[]): unknown {
  const shape = answers[operation];
  const error = shape === 'error' ? args[0] : args[1];
  if (error) throw new Error(String(error));
  return shape === 'error' ? undefined : args[0];
}

const fileErrors = [
  'NOT_FOUND_ERR',
  'SECURITY_ERR',
  'ABORT_ERR',
  'NOT_READABLE_ERR',
  'ENCODING_ERR',
  'NO_MODIFICATION_ALLOWED_ERR',
  'INVALID_STATE_ERR',
  'SYNTAX_ERR',
  'INVALID_MODIFICATION_ERR',
  'QUOTA_EXCEEDED_ERR',
  'TYPE_MISMATCH_ERR',
  'PATH_EXISTS_ERR',
];

/** The name of a file error, by its code from 1 on. */
export const fileErrorName = (code: number): string | undefined => fileErrors[code - 1];
