import { wait } from '../../../shared/coroutine.ts';
import { state } from '../process/state.ts';

/** Reads a text file through the process's file system; of type "resource" it is one that came with the app. */
export function* readText(path: string, type?: string): Generator<unknown, string, any> {
  if (!state.fs) throw new Error(`${path} cannot be read: the process has no file system`);
  const file = state.fs.file(path, type);
  file.encoding = 'utf8';
  return yield* wait<string>((resume) => file.readAll(resume));
}
