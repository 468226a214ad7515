import type { Session } from '../core/session/session.ts';
import type { Database } from '../database/database.ts';
import type { Row } from '../database/model/query.ts';
import type { LoadOptions as MapLoadOptions } from '../datamap/load.ts';
import type { RowState, RowUiState } from '../datamap/row.ts';
import type { Collection } from './collection.ts';
import type { Document } from './document.ts';
import type { DocumentGateway } from './gateway.ts';
import type { DocumentSchema } from './schema.ts';
import type { Taken } from './taken.ts';

/** How many levels of collections take part in a walk that names none. */
export const allLevels = 9999;

export const ServiceTypes = { synchronization: 'synchronization', webAPI: 'webAPI' } as const;
export const validationReasons = { change: 'change', save: 'save', sync: 'sync' } as const;
export const savePhases = {
  beforeSave: 'beforeSave',
  inserting: 'inserting',
  updating: 'updating',
  deleting: 'deleting',
  afterSave: 'afterSave',
} as const;
export type SavePhase = keyof typeof savePhases;
export const loadTypes = { load: 0, loadChildCollection: 1, loadCollection: 2 } as const;

/** What a document is made for: its session, or a collection whose session it takes. */
export type DocumentParent = Session | Collection<any> | null;

export interface DocumentClass<D extends Document = Document> {
  new (parent?: DocumentParent, data?: any, own?: boolean): D;
  readonly schema: DocumentSchema;
  readonly prototype: D;
  readonly remote?: boolean | undefined;
  getClassName(): string;
}

/** Values by the names of a document's own properties. */
export type Template<D> = { readonly [N in Exclude<keyof D, keyof Document>]?: unknown };

// ---- State ----

/** The change hook has to run, or does so now. */
export interface PendingChange {
  running: boolean;
}

/** What belongs to the document: all rows that show it share the record. */
export interface DocumentState extends RowState {
  parent?: Document | null | undefined;
  loaded?: boolean;
  changed?: PendingChange | undefined;
  /** Where the document was when it was last as the database has it. */
  oldParent?: Document | null | undefined;
  oldCollection?: Collection<any> | undefined;
  syncChanges?: boolean;
  remote?: boolean | undefined;
  dataStore?: Database | undefined;
  webApiEndpoint?: DocumentGateway | undefined;
  freezeEvents?: boolean | undefined;
  stopEvents?: number;
  locked?: boolean;
  /** Errors change without anybody being told. */
  validating?: boolean;
  /** The document's error is a `Refusal`. */
  refused?: boolean;
  /** By the saves that run. */
  taken?: Set<Taken>;
  collections?: Record<string, Collection<any>>;
  /** The rows through which other collections show the document. */
  refDocuments?: Document[];
  /** What its JSON form held under unknown names. */
  extraAttributes?: Row;
}

/** What belongs to one row of one collection. */
export interface DocumentUiState extends RowUiState {
  /** The document that a linked row shows. */
  document?: Document;
  /** The values of columns that the collection has added. */
  values?: Row;
}

// ---- Options ----

export type ChildrenChoice = (doc: Document, collection: string) => boolean;

export interface LoadOptions extends MapLoadOptions {
  /** Levels of child collections to load; none without it. */
  childLevel?: number;
  /** Says of a document's collection by its name whether it is loaded, too; without it all are. */
  wantsChildren?: ChildrenChoice | undefined;
  /** Values are criteria: ">5", "a*". */
  useQBE?: boolean;
  /** Takes the document from the class's cache, and keeps it there. */
  cache?: boolean;
  loadType?: number;
  /** The properties to filter on; without it those that have a value. */
  filterBy?: readonly string[];
  remote?: boolean;
}

export interface SaveOptions {
  /** Levels of child collections that are saved, too; all of them without it. */
  childLevel?: number;
  /** false saves without validating first. */
  revalidate?: boolean;
  remote?: boolean;
  /** For this save only. */
  dataStore?: Database | undefined;
  [more: string]: unknown;
}

export interface ValidationOptions {
  reason?: keyof typeof validationReasons;
  childLevel?: number;
  /** The changed property, when the reason is "change". */
  property?: string;
  [more: string]: unknown;
}

/** What the hook of a validation gets. `cancel` refuses the document, `skip` leaves out the built-in checks. */
export interface Validation extends ValidationOptions {
  reason: keyof typeof validationReasons;
  childLevel: number;
  cancel: boolean;
  skip: boolean;
}

/** What the hook of a save gets, once a phase. `cancel` fails the save, `skip` writes nothing for the document. */
export interface SaveStep {
  phase: SavePhase;
  cancel: boolean;
  skip?: boolean;
}

export interface CallOptions {
  /** The other side loads the document anew; only its identity travels. */
  loadRemotely?: boolean;
  childLevel?: number;
}

export interface CopyOptions {
  childLevel?: number;
  /** The source is not needed any more: values and children are taken over as they are. */
  fickle?: boolean;
}

/** How a document takes over another version of itself. */
export interface ChangeOptions {
  childLevel?: number;
  /** The version holds only what differs. */
  patch?: boolean;
  /** Collections that the version does not have stay as they are; without it, their documents are deleted. */
  heldOnly?: boolean;
}
