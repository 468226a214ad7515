import type { Waiting } from '../../shared/coroutine.ts';
import { kindOf } from '../core/kind.ts';
import { publish } from '../core/namespace.ts';
import type { Session } from '../core/session/session.ts';
import type { Database } from '../database/database.ts';
import type { Row } from '../database/model/query.ts';
import type { DataMap } from '../datamap/datamap.ts';
import { Collection } from '../documents/collection.ts';
import type { Document } from '../documents/document.ts';
import { SyncDO } from '../sync/documents/sync-do.ts';
import * as apply from './apply.ts';
import * as table from './change-table.ts';
import * as exchange from './exchange.ts';
import { sessionFlags } from './exchange.ts';
import { fromCompleteDNA, type DocumentMap } from './find.ts';
import { dataMapOf, query } from './query.ts';
import { nullMarker, stringToValue, valueToString } from './values.ts';

const addOnce = (list: string[], name: string): void => {
  if (!list.includes(name)) list.push(name);
};

/**
 * The older synchronization: changes of documents are kept in a table and exchanged with a server, over HTTP, whenever the
 * app asks for it. It does nothing until it has that server's address. The operations stand in the files beside this one.
 */
export class SyncVessany {
  static readonly FL_SYNCME = sessionFlags.receive;
  static readonly FL_SYNCPARTNER = sessionFlags.send;
  /** The last two are only kept. */
  static readonly FL_RESYNCPARTNER = sessionFlags.resyncPartner;
  static readonly FL_USEOPTLOCK = sessionFlags.optimisticLocking;
  static readonly NULL_Marker = nullMarker;

  readonly app: Session;

  // ---- Settings of the app ----

  serverUrl = '';
  username = '';
  password = '';
  /** 1 asks for JSON, the only form that is read. */
  responseFormat = 1;
  /** Seconds in which the server has to answer at all; 0 doesn't ask. */
  checkServer = 5;
  /** Seconds for each request; 0 for no limit. */
  connectionTimeout = 0;
  sessionFlags = 0;
  /** Classes whose changes say also what was there before. */
  optLockList: string[] = [];
  /** Classes that the next exchange gets whole. */
  classToResync: string[] = [];
  /** Saves are not recorded. During an exchange that holds only of what the server has sent. */
  dontAddVariations = false;
  /** As many documents come in a round; 0 for all. */
  maxDocuments = 0;
  /** The next round has the server count first. */
  preCount = false;
  iCanAbort = true;

  // ---- The exchange that runs, or the last one ----

  isSynchronizing = false;
  tablesAlreadyChecked = false;
  /** Set true by the app to end it after the present round. */
  aborted = false;
  /** The server has sent everything. */
  completed = false;
  /** What could not be saved here. */
  errList: Document[] = [];
  /** What the server reported in error; nothing before the first exchange. */
  serverErrList?: Document[];
  /** -1 until they are counted. */
  totalDocuments = -1;
  /** Saved, and applied. */
  actualDocument = 0;
  processedDocs = -1;
  totalChanges = -1;
  /** From 0 to 1. */
  progress?: number;
  startSyncTS?: Date;
  serverElapsedTime = -1;
  networkElapsedTime = -1;
  clientElapsedTime = -1;

  private store: Database | undefined;

  constructor(app: Session) {
    this.app = app;
    this.resetSessionFlags();
  }

  /** An exchange without rounds can't be stopped. */
  get canAbort(): boolean {
    return this.iCanAbort && this.maxDocuments > 0;
  }
  set canAbort(on: boolean) {
    this.iCanAbort = on;
  }
  /**
   * The database with the table of changes. A name stands for the session's own object: with another one, an exchange and
   * what documents save in their hooks would wait for each other's transactions.
   */
  get dataStore(): Database | undefined {
    return this.store;
  }
  set dataStore(store: Database | string | undefined) {
    const found: unknown = typeof store === 'string' ? this.app.getDefaultInstance(store) : store;
    if (store && kindOf(found) !== 'database') throw new Error(`There is no database class ${String(store)}`);
    this.store = found as Database | undefined;
    this.tablesAlreadyChecked = false;
  }
  /** The classes that take part; both synchronizations have the same list. */
  get docToSync(): string[] {
    return SyncDO.docToSync;
  }
  addDocToSync(docClass: string): void {
    addOnce(this.docToSync, docClass);
  }
  enableOptimisticLock(docClass: string): void {
    addOnce(this.optLockList, docClass);
  }
  resyncClass(docClass: string): void {
    addOnce(this.classToResync, docClass);
  }
  resetSessionFlags(): void {
    this.sessionFlags = 255;
  }
  testSessionFlag(flag: number): boolean {
    return (this.sessionFlags & flag) !== 0;
  }
  resetSessionFlag(flag: number): void {
    this.sessionFlags &= ~flag;
  }
  setSessionFlag(flag: number): void {
    this.sessionFlags |= flag;
  }

  // ---- Changes of this side ----

  *checkTables(): Waiting<boolean> {
    return yield* table.checkTables(this);
  }
  /** When an exchange last ended without errors; null when none has, or nobody can tell. */
  *lastSynchronization(): Waiting<Date | null> {
    return yield* table.lastSynchronization(this);
  }
  /** How many changes are kept, also those that are not to be sent. */
  *variationNumber(): Waiting<number | null> {
    return yield* table.variationNumber(this);
  }
  /** Records a saved document, in the transaction of its save. */
  *addVariation(doc: Document): Waiting<number | undefined> {
    return yield* table.addVariation(this, doc);
  }
  *getClientVariations(): Waiting<string> {
    return yield* table.readChanges(this, this.dataStore!);
  }
  getContent(doc: Document): string {
    return table.contentOf(this, doc);
  }
  getCompleteDNA(doc: Document): string {
    return `${doc.parent ? this.getCompleteDNA(doc.parent) : ''}{${doc.getDNA()}}`;
  }
  getDomain(doc: Document): string | undefined {
    return doc.do_domain;
  }
  valueToString(value: unknown): string {
    return valueToString(value);
  }
  stringToValue(text: unknown, datatype?: string): unknown {
    return stringToValue(text, datatype);
  }

  // ---- The exchange ----

  *synchronize(): Waiting<boolean> {
    return yield* exchange.synchronize(this);
  }
  *checkSyncServer(): Waiting<boolean> {
    return yield* exchange.checkSyncServer(this);
  }
  checkResponse(rootNode: Row, functName: string): boolean {
    return exchange.checkResponse(this, rootNode, functName);
  }
  endSynchronization(_options?: object): void {}
  clearPartialCounters(): void {
    this.totalDocuments = -1;
    this.aborted = this.completed = false;
    this.actualDocument = this.processedDocs = this.totalChanges = 0;
    this.serverElapsedTime = this.networkElapsedTime = this.clientElapsedTime = 0;
  }
  /** The name is as apps know it. */
  updateElapdedTimes(rootNode: Row, httpRequestMS: number): void {
    exchange.addElapsedTimes(this, rootNode, httpRequestMS);
  }
  getElapsedTimes(): { serverTime: number; networkTime: number; clientTime: number } {
    const { serverElapsedTime, networkElapsedTime, clientElapsedTime } = this;
    return { serverTime: serverElapsedTime, networkTime: networkElapsedTime, clientTime: clientElapsedTime };
  }
  getTotalDocuments(): number {
    return this.totalDocuments === -1 ? this.processedDocs : this.totalDocuments;
  }
  updateProgressBar(force?: boolean): void {
    exchange.updateProgress(this, force === true);
  }

  // ---- Changes of the server ----

  *processAndSave(reply: Row, localDomain: string): Waiting<boolean> {
    return yield* apply.processAndSave(this, reply, localDomain);
  }
  *processVariation(
    node: Row,
    localDomain: string,
    docMap: DocumentMap,
    docList: Document[],
  ): Waiting<boolean> {
    return yield* apply.processVariation(this, node, localDomain, docMap, docList);
  }
  *getFromCompleteDNA(dna: string, docMap: DocumentMap, docList: Document[]): Waiting<Document | undefined> {
    return yield* fromCompleteDNA(this, dna, docMap, docList);
  }
  verifyDocDomain(doc: Document, clientDomain: string): boolean {
    return apply.verifyDocDomain(this, doc, clientDomain);
  }

  // ---- Commands of the server ----

  *query(command: string, params?: readonly unknown[] | null): Waiting<DataMap | undefined> {
    return yield* query(this, command, params);
  }
  loadDataMapFromJSON(node: Row): DataMap {
    return dataMapOf(this.app, node);
  }

  // ---- Errors ----

  /** What the server could not save, and what could not be saved here, in the last exchange. */
  getAllDocsInError(): { serverErrors: Collection; clientErrors: Collection } {
    const { app, serverErrList, errList } = this;
    const [serverErrors, clientErrors] = [new Collection(app), new Collection(app)];
    if (serverErrList) {
      try {
        for (const doc of serverErrList) serverErrors.add(doc);
        for (const doc of errList) clientErrors.add(doc);
      } catch (error) {
        app.dttobj.addException('', error); // a report that is not complete is better than none
      }
    }
    return { serverErrors, clientErrors };
  }

  // ---- Screens, locks and single documents take no part. Apps may call these, or put their own in the place. ----

  getUIDocs(_doc?: Document): Collection {
    return new Collection(this.app);
  }
  searchForDocs(_collection?: Collection, _docToSearch?: Document, _docToFind?: Document): void {}
  /** Called when the server has reported errors. */
  updatePanels(): void {}
  refreshPanels(_tablesChanged?: unknown): void {}
  syncDocument(_doc?: Document, _numLevel?: number): void {}
  syncCollection(_collection?: Collection, _numLevel?: number): void {}
  getLock(_doc?: Document, _errMsg?: unknown, _flGet?: boolean): void {}
  releaseLock(doc?: Document): void {
    return this.getLock(doc, null, false);
  }
  resumeDocSync(_doc?: Document): void {}
  dumpDocErrors(_doc?: Document, _serverSide?: boolean): void {}
}
publish('SyncVessany', SyncVessany);
