import {
  answers,
  type FileOperations,
  type FileRef,
  type HttpRequestOptions,
  type ListedEntry,
  type Operation,
} from '../../src/shared/files/contract.ts';
import type { ShellObject, ShellRequest } from '../../src/shared/files/shell-protocol.ts';
import { sandboxStorage } from '../../src/web/files/sandbox.ts';

/** A launcher's file handler, as small as it can be: it keeps the app's files in a folder of this page's own. */
const storage = sandboxStorage();
const home = 'fs/app/';
const open = new Map<string, FileRef>();

function objectOf(value: unknown): unknown {
  const { _t, path, type, id } = (value ?? {}) as ShellObject & { id?: string };
  if (_t === 'Directory') return { kind: 'directory', type, path: home + path };
  if (_t !== 'File') return value;
  return open.get(id!) ?? fileOf({ path, type });
}
const fileOf = ({ path, type }: Pick<FileRef, 'path' | 'type'>): FileRef => ({
  kind: 'file',
  type,
  path: home + path,
  handle: {},
});

const operations: Partial<Record<Operation, (...args: any[]) => unknown>> = {
  async getFilePublicUrl(file: FileRef) {
    await storage.fileLength(file);
    return storage.getFilePublicUrl(file);
  },
  async readDirectory(...args: Parameters<FileOperations['readDirectory']>) {
    const entries = await storage.readDirectory(...args);
    return entries.map((entry): ListedEntry => ({ ...entry, path: entry.path.slice(home.length) }));
  },
  async httpRequest(url: { url: string }, method: string, options: HttpRequestOptions) {
    const { _file } = options;
    if (!_file) return storage.httpRequest(url, method, options);
    const file = fileOf(_file);
    await storage.httpRequest(url, method, { ...options, _file: file });
    return { publicUrl: storage.getFilePublicUrl(file) };
  },
};

async function answerTo(operation: Operation, sent: unknown[]): Promise<unknown[]> {
  const act = operations[operation] ?? (storage[operation] as (...args: unknown[]) => unknown);
  const args = sent.map(objectOf);
  const { id } = (sent[0] ?? {}) as { id?: string };
  const isAlone = answers[operation] === 'error';
  try {
    const result = await act(...args);
    if (/^(create|open)File/.test(operation)) open.set(id!, args[0] as FileRef);
    if (operation === 'close') open.delete(id!);
    return isAlone ? [] : [result];
  } catch (error) {
    const { name, message } = error as Error;
    const text = name === 'NotFoundError' ? 'NOT_FOUND_ERR' : message;
    if (operation === 'httpRequest') return [{ error: text }];
    return isAlone ? [text] : [null, text];
  }
}

addEventListener('message', ({ data, source }) => {
  const { obj, cnt } = data as ShellRequest;
  if (obj !== 'device-shelldriverhandler') return;
  const cbId = cnt.args.at(-1);
  void answerTo(cnt.cid as Operation, cnt.args.slice(0, -1)).then((args) => {
    const content = { result: { cbId, args } };
    const answer = { obj: obj + cnt.nid, id: 'CB', content, destination: 'app', source: 'shell' };
    (source as Window).postMessage(answer, '*');
  });
});

for (const type of ['permanent', 'temp'] as const) {
  void storage.mkDir({ kind: 'directory', type, path: home });
}
