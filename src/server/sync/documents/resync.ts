import { inFlow, type Waiting } from '../../../shared/coroutine.ts';
import { isRecord } from '../../../shared/record.ts';
import { raise } from '../../../shared/waiting-methods.ts';
import { allOrNothing } from '../../core/all-or-nothing.ts';
import { getClassByName } from '../../core/namespace.ts';
import { later } from '../../core/process/turns.ts';
import type { Session } from '../../core/session/session.ts';
import type { Database } from '../../database/database.ts';
import type { DataMap } from '../../datamap/datamap.ts';
import type { DataRow } from '../../datamap/row.ts';
import { Document } from '../../documents/document.ts';
import type { DocumentSchema } from '../../documents/schema.ts';
import type { DocumentClass } from '../../documents/types.ts';
import { isServerSide } from './failures.ts';
import type { SyncDO } from './sync-do.ts';
import type { Variation } from './variations.ts';

/** A phone gets whole classes anew, page by page, when single changes can't bring its copy up to date. */

/** How far it has come. The phone keeps it in the place of the last change that it has got. */
export interface Progress {
  /** The cloud's last change when it began: what was changed since follows afterwards. */
  id?: number | undefined;
  /** The last row that was saved, or the class that is complete. */
  dna?: string | undefined;
  /** The phone had rows of that class before. Those that the cloud no longer has must go at its end. */
  hadRows?: boolean;
}

export function readProgress(body: unknown): Progress {
  if (typeof body === 'number') return { id: body };
  if (!isRecord(body)) return {};
  const { id, dna, hadRows } = body as Progress;
  return { id, ...(typeof dna === 'string' ? { dna } : {}), ...(hadRows ? { hadRows } : {}) };
}

const classPrefix = (dna: string): string => dna.split(',', 1)[0]!;
const isDNA = (text: string): boolean => text.startsWith('"');

export class Resync {
  readonly #plugin: SyncDO;
  /** Set from the decision that a run is needed until its end. */
  lastSync: Progress | undefined;
  /** Whether all classes come anew, or one alone. */
  running: 'all' | 'one' | undefined;
  /** Somebody waits for the end of the run. */
  atEnd: (() => void) | undefined;
  /** The rows that have come of a class, for as long as the app runs; a lost link doesn't end it. */
  #seen: { prefix: string; rows: Set<string> } | undefined;

  constructor(plugin: SyncDO) {
    this.#plugin = plugin;
  }

  /** True when a run was made, false when there is one already. */
  *fetchAll(): Waiting<boolean> {
    const plugin = this.#plugin;
    const { app, sync, perfLog } = plugin;
    if (this.running) {
      const reason = 'resyncAllClasses method invoked while full synchronization was already in progress';
      app.dttobj.addWarning('', `SyncDO: ${reason}`);
      return false;
    }
    this.running = 'all';
    const isManual = !this.lastSync;
    const resumed = this.lastSync?.dna !== undefined;
    const what = 'full synchronization of all classes';
    plugin.log(resumed ? `${what} was interrupted then resume it` : `start ${what}`);
    perfLog.fullStart({ ...(isManual && { manual: true }), ...(resumed && { resumed: true }) });
    try {
      yield* raise(plugin, 'onSync', { status: 'started', full: true });
      // A run that goes on keeps the id of its beginning: rows that came then may have changed since.
      if (!resumed) this.lastSync = { id: yield* plugin.getLastId() };
      for (const next of this.#remaining()) yield* this.#fetchClass(next);
      plugin.log(`${what} completed`);
      yield* raise(plugin, 'onSync', { status: 'completed', full: true });
      yield* sync.setSynchronized(plugin.id, this.lastSync!.id);
    } catch (error) {
      plugin.log(`${what} interrupted because of an error ${sideOf(error)}`, error);
      perfLog.fullEnd(error);
      if (isManual) plugin.fireOnError({ error }); // else whoever has begun it reports it
      yield* raise(plugin, 'onSync', { status: 'error', full: true, error });
      throw error;
    } finally {
      this.lastSync = undefined;
      this.#end();
    }
    perfLog.fullEnd();
    if (isManual) yield* plugin.requestStoredMessages();
    return true;
  }

  #end(): void {
    const { atEnd } = this;
    this.atEnd = undefined;
    this.running = undefined;
    if (atEnd) later(this.#plugin.app, atEnd);
  }

  /** The classes that are still to come; the first one may be half there. */
  #remaining(): readonly string[] {
    const { app, docToSync } = this.#plugin;
    const { dna, hadRows } = this.lastSync!;
    if (dna === undefined) return docToSync;
    const prefix = classPrefix(dna);
    const place = docToSync.findIndex((name) => classPrefix(documentOf(app, name).getDNA()) === prefix);
    if (place < 0) return docToSync;
    if (dna === prefix) return docToSync.slice(place + 1);
    // Which of the old rows are to go was known only to the app that has ended.
    const isLost = hadRows && this.#seen?.prefix !== prefix;
    return [isLost ? docToSync[place]! : dna, ...docToSync.slice(place + 1)];
  }

  /** One class alone, from its beginning or behind a document. */
  *fetchOne(from: string): Waiting<void> {
    const plugin = this.#plugin;
    if (this.running) throw new Error('A full synchronization is in progress');
    this.running = 'one';
    try {
      yield* this.#fetchClass(from);
    } finally {
      this.#end();
    }
    // A row may have come as it was before a change that was here already. The mark has not moved meanwhile.
    if (plugin.isSynchronized || plugin.requestingStoredMessages !== undefined)
      yield* plugin.requestStoredMessages();
  }

  *#fetchClass(from: string): Waiting<void> {
    const plugin = this.#plugin;
    const { perfLog } = plugin;
    const isNew = !isDNA(from);
    const { className } = Document.parseDNA(isNew ? `"${from}"` : from);
    const what = `full synchronization of class ${className}`;
    if (isNew) {
      plugin.log(`start ${what}`);
      perfLog.fullClassStart(className);
      yield* this.#lookAtOldRows(className);
    }
    try {
      let step = 0;
      for (let dna: string | undefined = isNew ? `"${from}"` : from; dna;) {
        const last: Document = yield* Document.loadByDNA(plugin.app, dna, { skipLoad: true });
        const page = (yield* plugin.sendCommand({ id: 'resyncClass', dna })) as DataMap<any>;
        plugin.log(`${what}: ${page.length} documents to save`);
        dna = yield* this.#storePage(last, page, className, step);
        step += page.length;
        if (dna) plugin.log(`${what} next ${plugin.sync.maxMessages} documents`);
      }
    } catch (error) {
      plugin.log(`${what} interrupted because of an error ${sideOf(error)}`, error);
      perfLog.fullClassEnd(className, error);
      throw error;
    }
    perfLog.fullClassEnd(className);
  }

  /** Gives the document behind which the next page begins; nothing when the class is complete. */
  *#storePage(
    last: Document,
    page: DataMap<any>,
    className: string,
    step: number,
  ): Generator<unknown, string | undefined, any> {
    const plugin = this.#plugin;
    const { sync } = plugin;
    const store = this.#storeOf(last);
    const total = step + page.length;
    const start = Date.now();
    plugin.onProgress({ class: className, step, total });
    const isWhole = page.length !== sync.maxMessages || page.partial === false;
    // Whoever has asked for the rows may be in a transaction, to which they don't belong.
    const saved = yield* inFlow(
      {},
      allOrNothing(store, () => saveRows(last.class, store, page)),
    );
    if (isWhole) yield* this.#removeOldRows(last.class, saved);
    else for (const dna of saved) this.#seen?.rows.add(dna);
    if (saved.length) plugin.retry.reset();
    const next = isWhole ? undefined : saved.at(-1);
    if (this.running === 'all') {
      this.lastSync!.dna = next ?? classPrefix(last.getDNA());
      yield* plugin.storePartialSync();
    }
    if (page.length) plugin.onProgress({ class: className, step: total, total });
    plugin.perfLog.fullClassProgress(className, page, start);
    return next;
  }

  #storeOf(doc: Document): Database {
    const { dataStore } = this.#plugin;
    const model = doc.getDataModel();
    const store = dataStore?.schema.name === model ? dataStore : doc.dataStore;
    if (!store) throw new Error(`Datamodel '${model}' is unknown`);
    return store;
  }

  // ---- Rows that the cloud no longer has ----

  *#lookAtOldRows(className: string): Waiting<void> {
    const doc = documentOf(this.#plugin.app, className);
    const some = yield* this.#rowsHere(doc.class, 1);
    this.#seen = some.length ? { prefix: classPrefix(doc.getDNA()), rows: new Set() } : undefined;
    if (this.running === 'all') this.lastSync!.hadRows = some.length > 0;
  }

  *#removeOldRows(documentClass: DocumentClass, lastOnes: readonly string[]): Waiting<void> {
    const { id, sync } = this.#plugin;
    const kept = this.#seen?.rows;
    this.#seen = undefined;
    if (!kept) return;
    for (const dna of lastOnes) kept.add(dna);
    // What was saved here and is still on its way belongs to the cloud, too.
    for (const { body } of yield* sync.loadMessages(id, { fromId: 2 })) kept.add((body as Variation).dna);
    for (const doc of yield* this.#rowsHere(documentClass, 0)) {
      if (kept.has(doc.getDNA())) continue;
      doc.syncChanges = false;
      doc.deleted = true;
      yield* doc.save({ remote: false, revalidate: false, childLevel: 0 });
    }
  }

  *#rowsHere(documentClass: DocumentClass, maxRows: number): Generator<unknown, Document[], any> {
    const { app } = this.#plugin;
    const options = { remote: false, ...(maxRows ? { maxRows } : {}) };
    const found = yield* Document.loadCollection.call(documentClass, app, null, options);
    return found.getLoopCollection();
  }
}

const sideOf = (error: unknown): string => `${isServerSide(error) ? 'server' : 'client'} side`;

function documentOf(app: Session, className: string): Document {
  const documentClass = getClassByName(className) as DocumentClass | undefined;
  if (!documentClass) throw new Error(`class ${className} not found`);
  return new documentClass(app);
}

const levelsOf = (level: DocumentSchema | undefined): DocumentSchema[] =>
  level ? [...levelsOf(level.baseMD), level] : [];

/** Each row takes the place of the one that has its key. Gives their identities. */
function* saveRows(documentClass: DocumentClass, store: Database, page: DataMap<any>): Waiting<string[]> {
  const saved: string[] = [];
  for (const row of page.rows as DataRow[]) {
    const doc = new documentClass(page.app, row);
    doc.loaded = true; // so that its insert replaces a row
    for (const level of levelsOf(doc.schema)) {
      const query = doc.getInsertQuery(level);
      const parameters: unknown[] = [];
      if (query) yield* store.runSQL(store.createSqlStatement(query, parameters), false, parameters);
    }
    saved.push(doc.getDNA());
  }
  return saved;
}
