import { isRecord } from '../record.ts';

/** What a phone's session asks its cloud session to do with documents, as the command of a "cmd" message. */

export const commandTypes = {
  resyncRequired: 'resyncRequired',
  resyncClass: 'resyncClass',
  lastId: 'lastId',
  remoteLoad: 'remoteLoad',
  remoteSave: 'remoteSave',
  saveAnswer: 'saveAnswer',
  remoteCall: 'remoteCall',
} as const;

/** A document in its JSON form, with its class. */
type DocumentJson = Record<string, unknown>;

interface ColumnFilter {
  v: unknown;
  or?: unknown;
  qbe?: unknown;
}

/** Answered with a collection. */
export interface RemoteLoad {
  id: 'remoteLoad';
  /** The options of the load; `loadType` says what is loaded. */
  opts: Record<string, unknown>;
  /** The document whose children are wanted, or else the example. */
  doc: DocumentJson;
  /** The children's collection. */
  collName?: string;
  /** By column. */
  filters?: Record<string, ColumnFilter[]>;
  searchOptions?: unknown;
  pageMode?: number;
  preCount?: boolean;
  pageSize?: number;
  /** The last row of the page before. */
  lastRow?: string;
  DOFilters?: [];
}

/** Answered with the document as it is then, errors included. */
export interface RemoteSave {
  id: 'remoteSave';
  opts: Record<string, unknown>;
  doc: DocumentJson;
  /** Older phones give none. */
  uid?: string;
  attempt?: number;
}

/** Names what a phone has sent to be saved. */
export interface SaveName {
  /** It stays until the phone has got an answer. */
  uid: string;
  /** The phone counts how often it has sent the document, with what was changed since. Older ones do not. */
  attempt?: number | undefined;
}

/** Asks for the answer to a save that has got none. Null says that it is not known to be stored: it has to be sent again. */
export interface SaveAnswer extends SaveName {
  id: 'saveAnswer';
}

/** Runs a method of a class, of a document, or of one that the cloud loads first. */
export interface RemoteCall {
  id: 'remoteCall';
  met: string;
  args: unknown[];
  class?: string;
  dna?: string;
  doc?: DocumentJson;
}

/** Asks whether changes after that one may be gone. Answered with true or false. */
export interface ResyncRequired {
  id: 'resyncRequired';
  lastId: number;
  /** When the phone had got it. */
  ts?: Date | undefined;
}

/** Asks for the rows of a class behind a document. Answered with a data map. */
export interface ResyncClass {
  id: 'resyncClass';
  dna: string;
}

/** Asks for the number of the cloud's last change. */
export interface LastId {
  id: 'lastId';
}

export type DocumentCommand =
  | RemoteLoad
  | RemoteSave
  | SaveAnswer
  | RemoteCall
  | ResyncRequired
  | ResyncClass
  | LastId;

/** The cloud remembers it: a long text would fill the memory. */
const isName = (uid: unknown): uid is string => typeof uid === 'string' && uid.length <= 50;

const countOf = (attempt: unknown): { attempt?: number } =>
  Number.isSafeInteger(attempt) ? { attempt: attempt as number } : {};

/** Reads a command from a phone; nothing when this side knows none like it. */
export function readDocumentCommand(value: unknown): DocumentCommand | undefined {
  if (!isRecord(value)) return undefined;
  const { id, doc, opts, uid, attempt, met, args, filters, collName, lastId, ts, dna } = value;
  if (id === 'lastId') return { id };
  if (id === 'resyncRequired')
    return Number.isSafeInteger(lastId)
      ? { id, lastId: lastId as number, ts: typeof ts === 'string' ? new Date(ts) : undefined }
      : undefined;
  if (id === 'saveAnswer') return isName(uid) ? { id, uid, ...countOf(attempt) } : undefined;
  if (id === 'resyncClass') return typeof dna === 'string' ? { id, dna } : undefined;
  if (id === 'remoteCall') {
    const { class: owner } = value;
    if (typeof met !== 'string' || !Array.isArray(args)) return undefined;
    const targets = [owner, dna].filter((name) => typeof name === 'string').length + Number(isRecord(doc));
    return targets === 1 ? (value as unknown as RemoteCall) : undefined;
  }
  if ((id !== 'remoteLoad' && id !== 'remoteSave') || !isRecord(doc)) return undefined;
  if (id === 'remoteSave')
    return { id, doc, opts: isRecord(opts) ? opts : {}, ...(isName(uid) && { uid, ...countOf(attempt) }) };
  if (collName !== undefined && typeof collName !== 'string') return undefined;
  const lists = Object.entries(isRecord(filters) ? filters : {}).filter(
    (entry): entry is [string, ColumnFilter[]] => Array.isArray(entry[1]) && entry[1].every(isRecord),
  );
  return {
    ...(value as unknown as RemoteLoad),
    opts: isRecord(opts) ? opts : {},
    filters: Object.fromEntries(lists),
  };
}
