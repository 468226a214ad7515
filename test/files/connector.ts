/*
 * Turns requests into calls on a storage and sends back a result or an error under the same
 * `cbid`. Arguments arrive as plain data, and those with a known `_t` mark become bytes or
 * references first. `open` keeps the files that carry an id from one request to the next.
 */
import { fromBase64, toBase64 } from '../../src/shared/bytes.ts';
import { fileRef, type FileOperations, type FileRef } from '../../src/shared/files/contract.ts';
import { isBytes } from '../../src/shared/files/text.ts';
import type { ConnectorReply, ConnectorRequest } from '../../src/shared/wire/parent-message.ts';

interface Command {
  cmd: keyof FileOperations;
  fs: string;
  cbid: string;
  args: unknown[];
}

/** A connector, as small as it can be: it serves a storage over the messages that pass through the parent process. */
export function connector(
  storage: FileOperations,
  reply: (reply: ConnectorReply) => void,
): (request: ConnectorRequest) => Promise<void> {
  const open = new Map<string, FileRef>();
  const objectOf = (value: unknown): unknown => {
    const { _t, path = '', id = '', data = '' } = (value ?? {}) as Record<string, string>;
    if (_t === 'buffer') return fromBase64(data);
    if (_t === 'directory') return { kind: 'directory', type: 'permanent', path };
    if (_t !== 'file') return value;
    // A known id gives the same object again, so state on it survives between requests, while its
    // path follows the latest request.
    const file = open.get(id) ?? fileRef('permanent', path);
    file.path = path;
    if (id) open.set(id, file);
    return file;
  };
  return async (request) => {
    // Passing through JSON makes undefined arguments null, as text on a wire would.
    const { cmd, fs, cbid, args } = JSON.parse(JSON.stringify(request.data)) as Command;
    const data: ConnectorReply['data'] = {};
    try {
      const operation = storage[cmd] as (...args: unknown[]) => Promise<unknown>;
      // The operation is called without its object, so it must not use `this`; null keeps `result`
      // in the JSON, where undefined would vanish.
      const result = (await operation(...args.map(objectOf))) ?? null;
      data.result = isBytes(result) ? { _t: 'buffer', data: toBase64(result as Uint8Array) } : result;
    } catch (error) {
      const { code, message } = error as NodeJS.ErrnoException;
      data.error = code === 'ENOENT' ? 'NOT_FOUND_ERR' : message;
    }
    reply(JSON.parse(JSON.stringify({ type: 'response', fs, cbid, data })) as ConnectorReply);
  };
}
