import { run, type Waiting } from '../../../shared/coroutine.ts';
import { isRecord } from '../../../shared/record.ts';
import type { SyncMessage } from '../../../shared/wire/sync-message.ts';
import { guarded } from '../../core/process/turns.ts';
import { Document } from '../../documents/document.ts';
import { deserializeError, serializeError, serializeObject } from '../transport.ts';
import type { SyncDO } from './sync-do.ts';

/** What went wrong with documents, told to the app; what happened on the cloud, to the phone as well. */

export interface SyncFailure {
  error?: unknown;
  doc?: Document;
  /** It happened on the cloud, or on the way there. */
  serverSide?: boolean;
}

/** Marks an error of the cloud until it is reported. */
export const markServerSide = (error: unknown): void => {
  if (typeof error === 'object' && error) Object.assign(error, { serverSide: true });
};
export const isServerSide = (error: unknown): boolean =>
  (error as { serverSide?: unknown } | undefined)?.serverSide === true;

export function reportFailure(plugin: SyncDO, failure: SyncFailure): void {
  const { sync, app } = plugin;
  const { error, doc } = failure;
  if (error) {
    failure.serverSide = isServerSide(error);
    delete (error as SyncFailure).serverSide;
  }
  plugin.log('fired onError event', doc ? { ...failure, doc: serializeObject(doc) } : failure);
  guarded(app, () => plugin.onError(failure));
  if (!sync.isServer) return;
  sync.sendToProxy('msg', messageOf(plugin, failure));
  console.error({ tag: 'dtt', app }, 'SyncDO.onError', error ? serializeError(error) : serializeObject(doc));
}

function messageOf({ id }: SyncDO, { error, doc }: SyncFailure): SyncMessage {
  const { rowError: docError, columnsErrors } = doc ?? {};
  const propErrors = Object.fromEntries(Object.entries(columnsErrors ?? {}).filter(([, text]) => text));
  return {
    class: id,
    type: 'error',
    body: {
      ...(error ? { error: serializeError(error) } : {}),
      ...(doc && {
        doc: {
          dna: doc.getDNA(),
          ...(docError ? { docError } : {}),
          ...(Object.keys(propErrors).length ? { propErrors } : {}),
        },
      }),
    },
  };
}

/** On the phone: the cloud reports a failure. */
export function takeReport(plugin: SyncDO, { body }: SyncMessage): void {
  const { error: form, doc: json } = isRecord(body) ? body : {};
  const error = deserializeError(form);
  markServerSide(error);
  const failure: SyncFailure = { serverSide: true, ...(error ? { error } : {}) };
  if (!isRecord(json)) return reportFailure(plugin, failure);
  run(documentOf(plugin, json), (doc, unreadable) => {
    reportFailure(plugin, unreadable ? { error: unreadable } : { ...failure, doc: doc! });
  });
}

function* documentOf({ app }: SyncDO, json: Record<string, unknown>): Waiting<Document> {
  const { dna, docError, propErrors } = json;
  const doc = yield* Document.loadByDNA(app, String(dna), { skipLoad: true });
  if (docError) doc.setError(docError);
  for (const [name, text] of Object.entries(isRecord(propErrors) ? propErrors : {})) doc.setError(text, name);
  return doc;
}

/** Reports what the cloud has refused, and lets it rise. */
export function* reportFailures<T>(plugin: SyncDO, work: Waiting<T>): Generator<unknown, T, any> {
  try {
    return yield* work;
  } catch (error) {
    if (isServerSide(error)) plugin.fireOnError({ error });
    throw error;
  }
}
