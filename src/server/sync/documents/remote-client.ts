import type { Waiting } from '../../../shared/coroutine.ts';
import { generateUID24 } from '../../../shared/ids.ts';
import { isRecord } from '../../../shared/record.ts';
import type { RemoteCall, RemoteLoad, SaveName } from '../../../shared/wire/document-command.ts';
import type { Row, ValueToken } from '../../database/model/query.ts';
import { PagingModes } from '../../datamap/paging.ts';
import { filtersElsewhere } from '../../documents/collection-load.ts';
import { Collection } from '../../documents/collection.ts';
import { Document } from '../../documents/document.ts';
import type { DocumentGateway } from '../../documents/gateway.ts';
import { isDocument } from '../../documents/kinds.ts';
import { Sent, untilBack } from '../../documents/sent.ts';
import {
  allLevels,
  loadTypes,
  type CallOptions,
  type LoadOptions,
  type SaveOptions,
} from '../../documents/types.ts';
import { serializeObject, withState } from '../transport.ts';
import type { SyncDO } from './sync-do.ts';

/** The phone's documents: their loads, saves and calls go to the cloud session, which does them and answers. */

type AnyCollection = Collection<any>;

export const gateway = (plugin: SyncDO): DocumentGateway => ({
  load: (target, options) => plugin.remoteLoad(target, options),
  save: (doc, options) => plugin.remoteSave(doc, options),
  call: (target, method, args, options) => plugin.remoteCall(target, method, args, options),
});

/** Options travel as plain data. */
const plain = ({
  remote: _,
  dataStore: __,
  ...options
}: LoadOptions | SaveOptions): Record<string, unknown> =>
  JSON.parse(JSON.stringify(options)) as Record<string, unknown>;

export function* sendLoad(plugin: SyncDO, coll: AnyCollection, options: LoadOptions): Waiting<AnyCollection> {
  yield* untilBack(coll.owner ?? (coll.rowTemplate as Document)); // an answer that comes later would be older
  const counted = coll.dataPagingMode !== PagingModes.none && coll.dataPagingPreCount && !options.page;
  const answer = yield* plugin.sendCommand(loadCommand(coll, options));
  if (!counted) return answer as AnyCollection;
  const { length, coll: page } = answer as { length: number; coll: unknown };
  coll._calcRowCount = length;
  return Collection.fromJSON(plugin.app, page, withState);
}

function loadCommand(coll: AnyCollection, options: LoadOptions): RemoteLoad {
  const { maxRows, orderBy, groupBy, owner, searchOptions } = coll;
  const template = coll.rowTemplate as Document;
  const isOwned = options.loadType === loadTypes.loadChildCollection;
  const command: RemoteLoad = {
    id: 'remoteLoad',
    opts: plain({ ...options, maxRows, orderBy, groupBy }),
    doc: (isOwned ? owner! : template).intoJSON({ childLevel: 0, skipType: false, asString: false }) as Row,
    ...pageOf(coll, options.page ?? 0),
  };
  if (isOwned) return { ...command, collName: owner!.schema.collections[coll.index!]!.name };
  if (options.loadType === loadTypes.load) return command;
  return { ...command, filters: filtersOf(coll), searchOptions, ...(coll.DOFilters && { DOFilters: [] }) };
}

function pageOf(coll: AnyCollection, page: number): Partial<RemoteLoad> {
  const { dataPagingMode: pageMode, dataPagingPreCount: preCount, dataPageSize: pageSize } = coll;
  if (pageMode === PagingModes.none) return {};
  const last = (coll.rows as (Document | undefined)[])[page * pageSize - 1];
  const lastRow =
    pageMode === PagingModes.keyset && last ? (last.intoJSON({ childLevel: 0 }) as string) : undefined;
  return { pageMode, preCount, pageSize, ...(lastRow && { lastRow }) };
}

/** What the columns ask for, and what the conditions that follow other objects ask for now. */
function filtersOf(coll: AnyCollection): NonNullable<RemoteLoad['filters']> {
  const filters: NonNullable<RemoteLoad['filters']> = {};
  for (const [{ name }, own] of filtersElsewhere(coll))
    if (own.length) filters[name] = own.map(({ v, or, qbe }) => ({ v, or, qbe }));
  const { query, DOFilters = [] } = coll;
  const where = typeof query === 'object' && query?.type === 's' ? (query.where ?? []) : [];
  for (const { col, wc } of DOFilters) {
    const value = ((wc as ValueToken).p?.at(-1) as ValueToken | undefined)?.value;
    if (where.includes(wc)) (filters[col] ??= []).push({ v: value });
  }
  return filters;
}

/** What saves without an answer are called, by their documents. */
const names = new WeakMap<Document, SaveName>();

function nameOf(doc: Document): SaveName {
  const { uid, attempt = 0 } = names.get(doc) ?? { uid: generateUID24() };
  const name = { uid, attempt: attempt + 1 };
  names.set(doc, name);
  return name;
}

export function* sendSave(plugin: SyncDO, doc: Document, options: SaveOptions): Waiting<boolean> {
  yield* untilBack(doc);
  const name = nameOf(doc);
  const take = (sent: Sent, answer: unknown): boolean => {
    names.delete(doc);
    const version = new doc.class();
    version.app = plugin.app;
    version.loadFromJSON(answer, withState);
    const isSaved = !version.hasErrors();
    sent.takeOver(version, isSaved);
    return isSaved;
  };
  return yield* Sent.during(doc, allLevels, {
    *save(sent) {
      const answer = yield* plugin.sendCommand({
        id: 'remoteSave',
        opts: plain(options),
        doc: doc.intoJSON({ ...withState, skipEmptyColls: true, skipNulls: false }) as Row,
        ...name,
      });
      return take(sent, answer);
    },
    *ask(sent) {
      if (!plugin.answersSaves) return;
      const answer = yield* plugin.sendCommand({ id: 'saveAnswer', ...name });
      if (answer) take(sent, answer);
    },
  });
}

export function* sendCall(
  plugin: SyncDO,
  target: unknown,
  method: string,
  args: readonly unknown[],
  options: CallOptions,
): Waiting<unknown> {
  if (typeof (target as Record<string, unknown>)[method] !== 'function')
    throw new Error(`Method ${method} not found`);
  const command = {
    id: 'remoteCall' as const,
    met: method,
    args: args.map((arg) => serializeObject(arg)),
    ...targetOf(target, options),
  } satisfies RemoteCall;
  return yield* plugin.sendCommand(command);
}

function targetOf(target: unknown, { loadRemotely, childLevel = 0 }: CallOptions): Partial<RemoteCall> {
  if (typeof target === 'function' && target.prototype instanceof Document) {
    return { class: (target as typeof Document).getClassName() };
  }
  if (!isDocument(target)) throw new Error('Invalid document');
  if (loadRemotely) return { dna: target.getDNA() };
  const doc = target.intoJSON({ ...withState, skipEmptyColls: true, childLevel });
  return isRecord(doc) ? { doc } : {};
}
