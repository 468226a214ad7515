import { wait, type Waiting } from '../../shared/coroutine.ts';
import type { RequestInfo } from '../../shared/wire/request-info.ts';
import type { Session } from '../core/session/session.ts';
import type { Row } from '../database/model/query.ts';
import type { Collection } from './collection.ts';
import type { Document } from './document.ts';
import type { Replacer } from './json-write.ts';
import type { CallOptions, DocumentClass, LoadOptions, SaveOptions } from './types.ts';

/**
 * How documents reach whoever stands above them. The synchronization and the web API hand in their services here, since
 * documents know neither of them.
 */

/** Another place where documents live: the cloud session of a phone, or a server with a web API. */
export interface DocumentGateway {
  /** Gives a collection with the wanted documents, which the target takes over. */
  load(target: Collection<any>, options: LoadOptions): Waiting<Collection<any>>;
  /** False when the document came back with errors. */
  save(doc: Document, options: SaveOptions): Waiting<boolean>;
  call(
    target: Document | DocumentClass,
    method: string,
    args: readonly unknown[],
    options: CallOptions,
  ): Waiting<unknown>;
}

/** Hears of every saved document, inside the transaction of the save. */
export interface ChangeRecorder {
  /** True when there was a change to record. */
  record(doc: Document): Waiting<boolean>;
  /** Saved documents are shown to everybody who has them open. */
  readonly notifyDocUpdates: boolean;
  notifyDocUpdate(doc: Document, options: NotifyOptions): void;
}

/** Judges what somebody wants of documents that live here. What is refused fails. */
export interface DocumentGate {
  /** Gives the values that the documents must have to be shown. */
  load(collection: Collection<any>): Waiting<Row>;
  /** Saves the document in its own way: it may store less than was asked for. */
  save(doc: Document, options: SaveOptions): Waiting<boolean>;
  /** Does the work of a method that other sides may call, too. */
  call(
    app: Session,
    target: Document | DocumentClass,
    method: string,
    args: readonly unknown[],
    work: () => Waiting<unknown>,
  ): Waiting<unknown>;
}

export interface NotifyOptions {
  /** Everybody means all sessions of the app. */
  allSessions?: boolean;
  topics?: unknown;
}

/** Answers one request of another program. */
export type WebApiServiceClass = new (session: Session) => { processRequest(request: RequestInfo): unknown };

interface DocumentServices {
  /** The cloud side of a phone's session. */
  cloud(session: Session): DocumentGateway | undefined;
  /** The endpoint of a class whose schema names one. */
  endpoint(session: Session, options: Record<string, unknown>): DocumentGateway | undefined;
  recorder(session: Session): ChangeRecorder | undefined;
  /** What has to be passed on the way to the documents of a class; nothing when the way is free. */
  gate(session: Session, documentClass: DocumentClass): DocumentGate | undefined;
  /** What leaves out of an answer to another program whatever that may not see. */
  hiding(session: Session): Waiting<Replacer | undefined>;
  /** What answers for classes that have no service class of their own. */
  webApiService?: WebApiServiceClass;
}

export const documentServices: DocumentServices = {
  cloud: () => undefined,
  endpoint: () => undefined,
  recorder: () => undefined,
  gate: () => undefined,
  hiding: () => wait<undefined>((resume) => resume(undefined)),
};
