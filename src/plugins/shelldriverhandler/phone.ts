import { bridges, type Commands, type HostedApp, type PhoneRequest } from '../../shared/bridge/phone.ts';
import { failureText } from '../../shared/failure-text.ts';
import {
  answers,
  type FileRef,
  type HttpRequestOptions,
  type Operation,
  type StorageKind,
} from '../../shared/files/contract.ts';
import { refusedByShell, type ShellAnswer, type ShellRequest } from '../../shared/files/shell-protocol.ts';
import { Queues } from '../../shared/queue.ts';
import { filesIn, operationsOf, placeOf, type PhoneOperations } from './operations.ts';

/** The phone's side of the apps' file systems. */

interface AppFiles {
  operations: PhoneOperations;
  /** What is open, by the id that the app has given it. */
  open: Map<string, FileRef>;
  /** Requests on the same file run in the order in which they have come. */
  queues: Queues;
}
const known = new WeakMap<HostedApp, AppFiles>();

function filesOf(request: PhoneRequest): AppFiles {
  const { app } = request;
  let files = known.get(app);
  if (!files) {
    files = { operations: operationsOf(app), open: new Map(), queues: new Queues() };
    known.set(app, files);
    request.hold('files', () => void known.delete(app));
  }
  return files;
}

/** Files and folders as they travel. */
interface Sent {
  _t?: unknown;
  path: string;
  type: StorageKind;
  id?: string;
  encoding?: string;
  _file?: Sent;
}

function received(value: unknown, open: AppFiles['open']): unknown {
  if (typeof value !== 'object' || value === null) return value;
  const { _t, path, type, id, encoding } = value as Sent;
  if (_t === 'Directory') return { kind: 'directory', ...placeOf(type, path) };
  if (_t !== 'File') return value;
  return (id && open.get(id)) || { kind: 'file', ...placeOf(type, path), encoding, handle: {} };
}

function receivedOptions(options: unknown): HttpRequestOptions {
  const { _file: file, ...others } = (options ?? {}) as HttpRequestOptions;
  return file ? { ...others, _file: { kind: 'file', ...placeOf(file.type, file.path), handle: {} } } : others;
}

const opening = new Set<Operation>(['createFile', 'openFile', 'openFileForAppend']);

/** Runs an operation, and gives what its callback gets. */
async function answerTo(files: AppFiles, cid: Operation, sent: unknown[]): Promise<unknown[]> {
  const { operations, open, queues } = files;
  const isKnown = Object.hasOwn(answers, cid) && Object.hasOwn(operations, cid);
  const shape = isKnown ? answers[cid] : 'error';
  const { id = '' } = (sent[0] ?? {}) as Partial<Sent>;
  try {
    if (!isKnown) throw new Error(refusedByShell);
    const operation = operations[cid as keyof PhoneOperations] as (...args: unknown[]) => unknown;
    const args = sent.map((value) => received(value, open));
    if (cid === 'httpRequest') args[2] = receivedOptions(args[2]);
    const used = filesIn(args);
    // Whoever writes before he has heard that the file is open, writes to this one.
    if (opening.has(cid)) open.set(id, used[0]!);
    const result = await queues.run(
      used.map(({ type, path }) => `${type}/${path}`),
      () => operation(...args),
    );
    if (cid === 'close') open.delete(id);
    return shape === 'error' ? [] : [result];
  } catch (error) {
    if (opening.has(cid)) open.delete(id);
    const text = failureText(error);
    if (shape === 'exists') return [false];
    if (shape === 'response') return [{ error: text }];
    return shape === 'error' ? [text] : [null, text];
  }
}

const commands = {
  /** The answer goes to the driver that has asked, not to the plugin. */
  async exec({ nid, cid, args }: ShellRequest['cnt'], request): Promise<ShellAnswer['result']> {
    request.plugin += nid;
    request.method = '';
    return {
      cbId: args.at(-1) as number,
      args: await answerTo(filesOf(request), cid as Operation, args.slice(0, -1)),
    };
  },
} satisfies Commands<'shelldriverhandler'>;
bridges['Shelldriverhandler'] = { commands };
