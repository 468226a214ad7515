import { askedHere, type Waiting } from '../../shared/coroutine.ts';
import { kindOf, markKind } from '../core/kind.ts';
import { classNameOf, getClassByName, publish } from '../core/namespace.ts';
import type { Session } from '../core/session/session.ts';
import type { RemElem } from '../core/ui/rem-elem.ts';
import type { Database } from '../database/database.ts';
import type { DeleteQuery, InsertQuery, Row, SelectQuery, UpdateQuery } from '../database/model/query.ts';
import type { DataColumn } from '../datamap/columns.ts';
import type { DataMap, HookAnswer } from '../datamap/datamap.ts';
import { DataRow } from '../datamap/row.ts';
import type { DataSchema } from '../datamap/schema.ts';
import { cacheOf } from './cache.ts';
import * as calls from './calls.ts';
import * as changes from './changes.ts';
import { Collection } from './collection.ts';
import * as copies from './copy.ts';
import { parseDNA, writeDNA, type Identity } from './dna.ts';
import {
  documentServices,
  type DocumentGateway,
  type NotifyOptions,
  type WebApiServiceClass,
} from './gateway.ts';
import { raise } from './hooks.ts';
import * as reader from './json-read.ts';
import * as writer from './json-write.ts';
import { isCollection } from './kinds.ts';
import { composeLoadQuery } from './load-query.ts';
import * as loading from './load.ts';
import * as related from './related.ts';
import * as saving from './save.ts';
import { DocumentSchema, type DocumentProperty } from './schema.ts';
import * as statements from './statements.ts';
import {
  allLevels,
  loadTypes,
  savePhases,
  ServiceTypes,
  validationReasons,
  type CallOptions,
  type ChangeOptions,
  type ChildrenChoice,
  type CopyOptions,
  type DocumentClass,
  type DocumentParent,
  type DocumentState,
  type DocumentUiState,
  type LoadOptions,
  type SaveOptions,
  type SaveStep,
  type Template,
  type Validation,
  type ValidationOptions,
} from './types.ts';
import * as validation from './validate.ts';

const schemaByName = (name: string): DocumentSchema | undefined =>
  (getClassByName(name) as DocumentClass | undefined)?.schema;

const baseSchema = new DocumentSchema(null, { className: 'Document' });

/**
 * A business object: a record with its rules, its state and its children. A class of documents derives from what
 * `documentsOf` makes of its declaration, and overrides hooks. The operations stand in the files beside this one.
 */
export class Document extends DataRow {
  static readonly ServiceTypes = ServiceTypes;
  static readonly validationReasons = validationReasons;
  static readonly savePhases = savePhases;
  static readonly loadTypes = loadTypes;
  /**
   * Loads and saves run elsewhere. On a class it holds for all its documents; on `Document` itself for all sessions that
   * run on a phone.
   */
  static remote?: boolean | undefined;

  declare intProps: DocumentState;
  declare uiProps: DocumentUiState;
  /** The change of another side that this document is applying. */
  declare syncVariation?: object;

  constructor(parent?: DocumentParent, data?: Row | DataRow, own?: boolean) {
    // A document enters a collection only when the collection adds it.
    const app = isCollection(parent) ? parent.app : parent;
    super(app ?? undefined, data, own);
    if (app) this.onInit();
  }

  // ---- The class ----

  static get schema(): DocumentSchema {
    return baseSchema;
  }
  static getClassName(): string {
    return classNameOf(this) ?? this.schema.className;
  }
  /** The class, also of a row to which a collection has added columns. */
  get class(): DocumentClass {
    return this.constructor as unknown as DocumentClass;
  }
  get schema(): DocumentSchema {
    return this.class.schema;
  }
  /** The columns as the row's collection has them, else the class's. */
  override getSchema(): DataSchema {
    return this.datamap?.schema ?? this.schema;
  }
  getDataModel(): string | undefined {
    for (let level: DocumentSchema | undefined = this.schema; level; level = level.baseMD) {
      if (level.datamodel) return level.datamodel;
    }
    return undefined;
  }
  findPropByName(
    name: string,
    {
      byName = true,
      byTag = true,
      byDMCode = false,
    }: { byName?: boolean; byTag?: boolean; byDMCode?: boolean } = {},
  ): string {
    const matches = (property: DocumentProperty): boolean =>
      (byName && property.name === name) ||
      (byTag && property.tag === name) ||
      (byDMCode && property.dmCode === name);
    return this.schema.properties.find(matches)?.name ?? '';
  }

  // ---- Hooks. Those marked with * are not raised while events are frozen. ----

  onInit(): void {}
  onClear(): void {}
  /** Before the query of a collection of which this document is the template; true loads nothing. */
  beforeLoad(_collection: Collection<any>, _options: LoadOptions): HookAnswer<boolean> {}
  /** With true, further children of a loaded document have been loaded. */
  afterLoad(_alreadyLoaded: boolean): HookAnswer {}
  onValidate(_options: Validation): HookAnswer {}
  /**
   * Once in each phase. A save within it comes back to what is written already only in "beforeSave". So a new document may save
   * itself again, and sums over children belong there. A rule that each time writes something else has to say when to stop.
   * Where rules date each row, saving the parent after each writes all of them again every time: save it once, at the end.
   */
  onSave(_options: SaveStep): HookAnswer {}
  onGetName(_options: { name: string; type: string | undefined }): HookAnswer {}
  onResyncClient(_options: { skip: boolean; collection?: Collection<any>; lastDoc?: Document }): HookAnswer {}
  /** * `cancel` set true refuses the change. */
  onPropertyChanged(_property: string, _options: { cancel: boolean }): void {}
  /** * The inserted flag has changed; when it was set, defaults are filled. */
  onInserting(): void {}
  /** * */
  onDeleting(): void {}
  /** * */
  onUpdating(): void {}
  /** * */
  onChildAdded(_collection: Collection<any>, _child: Document): void {}
  /** * */
  onChildRemoved(_collection: Collection<any>, _child: Document): void {}
  /** Who hears of a change; without topics nobody does. */
  onGetTopics(_options: { topics: unknown }): HookAnswer {}
  /** The result goes into `datamap`. */
  onSearch(_text: string, _options: { datamap?: DataMap<any> }): HookAnswer {}
  /** Once a turn after any number of changes, here or in a child; and before a validation when it is due. */
  onChange(): HookAnswer {}
  /** On the new document. */
  onDuplicate(_source: this): void {}
  /** Somebody has saved a document that may be this one; `skip` ignores it. */
  onDocUpdate(_doc: Document, _options: { skip: boolean }): void {}

  // ---- Where the document is ----

  /** The document itself, also for a row through which another collection shows it. */
  get document(): this {
    return (this.uiProps.document as this | undefined) ?? this;
  }
  /** The collection that owns the document. */
  get collection(): Collection<any> | undefined {
    return this.document.datamap as Collection<any> | undefined;
  }
  set collection(collection: Collection<any> | undefined) {
    this.document.datamap = collection;
  }
  get parent(): Document | null | undefined {
    return this.intProps.parent;
  }
  set parent(parent: Document | null | undefined) {
    this.intProps.parent = parent;
  }
  get oldParent(): Document | null | undefined {
    return this.intProps.oldParent;
  }
  set oldParent(parent: Document | null | undefined) {
    this.intProps.oldParent = parent;
  }
  get oldCollection(): Collection<any> | undefined {
    return this.intProps.oldCollection;
  }
  set oldCollection(collection: Collection<any> | undefined) {
    this.intProps.oldCollection = collection;
  }
  /** The linked rows of the document. */
  get refDocuments(): readonly Document[] {
    return this.intProps.refDocuments ?? [];
  }
  /** Calls the function with the document and each row that shows it. */
  updateUI(apply: (row: Document) => void): void {
    for (const row of changes.rowsOf(this)) apply(row);
  }

  get dataStore(): Database | undefined {
    const { dataStore } = this.intProps;
    if (dataStore) return dataStore;
    const store = this.collection?.dataStore;
    if (store && this.goodDataStore(store)) return store;
    const model = this.getDataModel();
    const found: unknown = model && this.app?.getDefaultInstance(model);
    return kindOf(found) === 'database' ? (found as Database) : undefined;
  }
  set dataStore(store: Database | undefined) {
    if (this.goodDataStore(store)) this.intProps.dataStore = store;
  }
  goodDataStore(store: Database | undefined): boolean {
    const model = this.getDataModel();
    return !store || !model || store.schema.name === model;
  }
  get remote(): boolean {
    return this.intProps.remote ?? calls.runsElsewhere(this, Document as unknown as DocumentClass);
  }
  set remote(on: boolean | undefined) {
    this.intProps.remote = on;
  }
  get webApiEndpoint(): DocumentGateway | undefined {
    return this.intProps.webApiEndpoint ?? calls.endpointOf(this.app, this.schema);
  }
  set webApiEndpoint(endpoint: DocumentGateway | undefined) {
    this.intProps.webApiEndpoint = endpoint;
  }
  /** The session serves a phone, on whose behalf the document is used. */
  isRemoted(): boolean {
    return this.app?.sync.isServerProxy() ?? false;
  }
  isSynchronizing(): boolean {
    return this.document.syncVariation !== undefined;
  }
  get syncChanges(): boolean {
    return this.intProps.syncChanges !== false && (this.parent?.syncChanges ?? true);
  }
  set syncChanges(on: boolean) {
    this.intProps.syncChanges = on;
  }

  // ---- State ----

  get loaded(): boolean {
    return this.intProps.loaded === true;
  }
  set loaded(on: boolean) {
    this.intProps.loaded = on;
  }
  override get inserted(): boolean {
    return this.intProps.inserted === true;
  }
  override set inserted(on: boolean) {
    changes.setInserted(this.document, on);
  }
  override get deleted(): boolean {
    return this.intProps.deleted === true;
  }
  override set deleted(on: boolean) {
    changes.setDeleted(this.document, on);
  }
  override get updated(): boolean {
    return this.intProps.originalValues !== undefined;
  }
  override set updated(on: boolean) {
    changes.setUpdated(this.document, on);
  }
  /** A linked row may be hidden alone. */
  override get hidden(): boolean {
    return this.uiProps.hidden ?? this.uiProps.document?.hidden ?? false;
  }
  override set hidden(on: boolean) {
    changes.setHidden(this, on);
  }
  get locked(): boolean {
    return this.intProps.locked === true;
  }
  set locked(on: boolean) {
    this.intProps.locked = on;
  }
  get freezeEvents(): boolean {
    return this.intProps.freezeEvents === true || (this.intProps.stopEvents ?? 0) > 0;
  }
  set freezeEvents(on: boolean) {
    this.intProps.freezeEvents = on;
  }
  stopEvents(): void {
    this.intProps.stopEvents = (this.intProps.stopEvents ?? 0) + 1;
  }
  startEvents(): void {
    this.intProps.stopEvents = (this.intProps.stopEvents ?? 0) - 1;
  }
  setInserted(on: boolean, childLevel?: number): void {
    changes.cascade(this, childLevel, (doc) => (doc.inserted = on));
  }
  setDeleted(on: boolean, childLevel?: number): void {
    changes.cascade(this, childLevel, (doc) => (doc.deleted = on));
  }
  setLoaded(childLevel: number = allLevels, on?: boolean): void {
    this.loaded = on === true;
    if (childLevel <= 0) return;
    for (const child of changes.allCollections(this)) child.setLoaded(childLevel - 1, on);
  }
  /** The document is as the database has it. */
  override setOriginal(childLevel: number = allLevels): void {
    changes.setOriginal(this, childLevel);
  }
  /** Takes back what was changed since then. */
  override restoreOriginal(childLevel: number = allLevels): void {
    changes.restoreOriginal(this.document, childLevel);
  }
  clear(childLevel: number = allLevels): void {
    changes.clear(this, childLevel);
  }
  override isModified(childLevel: number = allLevels): boolean {
    return changes.isModified(this, childLevel);
  }
  /** The document or one above it is deleted. */
  isDeleted(): boolean {
    return this.deleted || (this.parent?.isDeleted() ?? false);
  }

  // ---- Changes ----

  /** The change hook is due. */
  get changed(): boolean {
    return this.intProps.changed !== undefined;
  }
  /** Plans the change hook, here and in the documents above. */
  markAsChanged(): void {
    changes.markAsChanged(this);
  }
  /** Runs the change hook if it is due. */
  *processChange(): Waiting<void> {
    yield* changes.processChange(this);
  }
  notifyOnChange(): boolean {
    return this.onChange !== Document.prototype.onChange;
  }
  /** Asks whether a change may stand. */
  changingProperty(name: string): boolean {
    return changes.changingProperty(this, name);
  }
  /** There is no locking service: the topmost document grants the lock. */
  getLock(parentLevel: number = allLevels, userInfo = '', lockInfo?: unknown): boolean {
    if (this.inserted || this.locked || parentLevel <= 0 || !this.parent) return true;
    return granted(() => this.parent!.getLock(parentLevel - 1, userInfo, lockInfo));
  }
  releaseLock(parentLevel: number = allLevels): boolean {
    return parentLevel <= 0 || !this.parent || granted(() => this.parent!.releaseLock(parentLevel - 1));
  }

  // ---- Properties and collections ----

  getProp(name: string): any {
    return this.intProps.values[name];
  }
  /** Only stores the value: nobody is asked or told, and nothing counts as changed. */
  setProp(name: string, value: unknown, convert?: boolean): void {
    this.assignValue(name, value, convert);
  }
  override assignValue(name: string, value: unknown, convert?: boolean): void {
    if (name in Document.prototype && !(name in DataRow.prototype)) {
      throw new Error(`Documents have a member ${name}, which can't be a value`);
    }
    super.assignValue(name, value, convert);
  }
  override getValueContainer(column?: DataColumn): Row {
    return (column as DocumentProperty | undefined)?.extended
      ? (this.uiProps.values ??= {})
      : this.intProps.values;
  }
  /** What assigning to a property does. A transient change comes from elsewhere: it is not refused. */
  changePropDirect(name: string, value: unknown, transient?: boolean): void {
    this.document.setValue(name, value, true, transient);
  }
  override setValue(name: string, value: unknown, convert?: boolean, transient?: boolean): void {
    changes.setValue(this, name, value, convert, transient);
  }
  override setOriginalValue(name: string, original: unknown): void {
    if (changes.isStored(this, name)) super.setOriginalValue(name, original);
  }
  /** A collection of the class, made on first use. */
  getColl(name: string): Collection<any> {
    return changes.collectionOf(this, name, () => new Collection<any>(this.app));
  }
  setColl(collection: number | string, value: Collection<any> | null | undefined): void {
    changes.setCollection(this, collection, value);
  }

  // ---- Loading ----

  /**
   * Loads the document by its key, or by whatever values it has. True when something was loaded now, false when nothing
   * was there or nothing left to load.
   */
  *load(options?: LoadOptions): Waiting<boolean> {
    return yield* loading.load(this.document, options ?? {});
  }
  *reload(options?: LoadOptions): Waiting<boolean> {
    return yield* this.load({ ...options, reload: true });
  }
  /** True when one of the child collections was not loaded before. */
  *loadChildren(childLevel?: number, wanted?: ChildrenChoice): Waiting<boolean> {
    return yield* loading.loadChildren(this, childLevel ?? 0, wanted);
  }
  *loadChildCollection(collection: Collection<any>, options?: LoadOptions): Waiting<void> {
    yield* loading.loadChildCollection(this, collection, options ?? {});
  }
  /** Loads the documents like this one into a collection, and gives their number. */
  *loadCollectionByExample(collection: Collection<any>, options?: LoadOptions): Waiting<number> {
    return yield* loading.loadCollectionByExample(this, collection, options ?? {});
  }
  /**
   * The documents whose properties equal the template's values. Null finds those without a value, a list those that have
   * one of its values.
   */
  static *loadCollection<D extends Document>(
    this: DocumentClass<D>,
    app: Session,
    template?: Template<D> | DataRow | null,
    options?: LoadOptions,
  ): Waiting<Collection<D>> {
    return yield* loading.loadCollection(this, app, template, options ?? {});
  }
  /** The one document with that key or those values; null when there is none, several, or the load failed. */
  static *loadByKey<D extends Document>(
    this: DocumentClass<D>,
    app: Session,
    key: Template<D> | Date | boolean | number | string | readonly unknown[] | null,
    options?: LoadOptions,
  ): Waiting<D | null> {
    return yield* loading.loadByKey(this, app, key, options ?? {});
  }
  getLoadQuery(level: DocumentSchema = this.schema): SelectQuery | null {
    return composeLoadQuery(level, schemaByName);
  }
  /** Takes the values of a record that are properties. */
  loadDocProp(data: Row | null | undefined, convert?: boolean): void {
    if (!data) return;
    for (const { name } of this.schema.properties) if (name in data) this.setProp(name, data[name], convert);
  }
  /** The key as one text, under which the class's cache keeps the document. */
  getCacheId(asLoaded?: boolean): string {
    return loading.cacheIdOf(this, asLoaded);
  }
  /** Forgets one cached document of the class, or all of them. */
  static clearCache(this: DocumentClass, cacheId?: string): void {
    for (const elsewhere of [false, true]) cacheOf(this, elsewhere).clear(cacheId);
  }

  // ---- Saving ----

  /** True when the document, its children and their rules agree. Otherwise their errors say why not. */
  *validate(options?: ValidationOptions): Waiting<boolean> {
    return yield* validation.validate(this.document, options ?? {});
  }
  internalValidate(options: Validation): void {
    validation.internalValidate(this, options);
  }
  /** Saves the document and its children whole or not at all. When it answers false, their errors say why. */
  *save(options?: SaveOptions): Waiting<boolean> {
    return yield* askedHere(saving.save(this.document, options ?? {}));
  }
  /** Runs once what the document is being saved with is safely stored; never if it is rolled back. */
  afterCommit(work: () => HookAnswer): void {
    saving.afterCommit(this, work);
  }
  /** The children that a save takes along. Those that belong elsewhere go into the other list. */
  loadChildsToSave(linked?: Document[]): Document[] {
    return saving.childrenToSave(this, linked);
  }
  /** Gives the children the keys of this document. */
  reconnectFK(childLevel: number): void {
    saving.reconnectKeys(this, childLevel);
  }
  /** The document and its children are as they were saved. */
  afterSaveReset(childLevel: number): void {
    saving.reset(this, childLevel);
  }
  override getInsertQuery(level: DocumentSchema = this.schema): InsertQuery | null {
    return statements.insertOf(this, level);
  }
  override getUpdateQuery(level: DocumentSchema = this.schema): UpdateQuery | null {
    return statements.updateOf(this, level);
  }
  override getDeleteQuery(level: DocumentSchema = this.schema): DeleteQuery {
    return statements.deleteOf(this, level)!;
  }

  // ---- Errors ----

  override setError(error: unknown, property?: string): void {
    validation.setError(this, error, property);
  }
  getDocErrors(childLevel?: number): string {
    return copies.errorsOf(this, childLevel ?? allLevels);
  }

  // ---- Identity and related documents ----

  getPKs(): unknown[] {
    return this.schema.properties.filter(({ pk }) => pk).map(({ name }) => this.getProp(name) as unknown);
  }
  /** The class and the key as one text. */
  getDNA(): string {
    return writeDNA(this.schema, this.getPKs());
  }
  static parseDNA(dna: string): Identity {
    return parseDNA(dna);
  }
  /** A new document with that identity; `loaded` tells whether the database has it. */
  static *loadByDNA(
    app: Session,
    dna: string,
    options?: LoadOptions & { skipLoad?: boolean },
  ): Waiting<Document> {
    return yield* related.loadByDNA(app, dna, options ?? {});
  }
  /** The document to which a foreign key leads, through several classes when a list is given; null without one. */
  getRelated<D extends Document>(documentClass: DocumentClass<D>, options?: LoadOptions): Waiting<D | null>;
  getRelated(classes: readonly DocumentClass[], options?: LoadOptions): Waiting<Document | null>;
  *getRelated(classes: DocumentClass | readonly DocumentClass[], options?: LoadOptions): Waiting<any> {
    return yield* related.getRelated(this, classes, options ?? {});
  }
  /** After a change of a foreign key: what is shown of the related document follows. */
  updateRelatedProperties(property: DocumentProperty | string): void {
    related.updateRelatedProperties(this, property);
  }

  // ---- Names and search ----

  *getName(type?: string): Waiting<string> {
    const first = this.schema.properties.find(({ datatype }) => datatype === 'vc');
    const options = { name: String((first && this.getProp(first.name)) ?? ''), type };
    yield* raise(this, 'onGetName', options);
    return options.name;
  }
  /** The result of the class's own text search; nothing when it has none. */
  *search(text: string): Waiting<DataMap<any> | undefined> {
    if (this.remote) return (yield* this.rfc('search', [text])) as DataMap<any> | undefined;
    const options: { datamap?: DataMap<any> } = {};
    yield* raise(this, 'onSearch', text, options);
    return options.datamap;
  }

  // ---- Calls on the other side ----

  /** Has a method of this document run where its data live. */
  *rfc(method: string, args?: readonly unknown[], options?: CallOptions): Waiting<unknown> {
    return yield* calls.callOn(this, this.app, method, args ?? [], options ?? {});
  }
  static *rfc(
    this: DocumentClass,
    app: Session,
    method: string,
    args?: readonly unknown[],
  ): Waiting<unknown> {
    return yield* calls.callOn(this, app, method, args ?? [], {});
  }
  static set webApiEndpoint(options: Record<string, unknown> | string) {
    calls.defineEndpoint(this.schema, options);
  }
  /** The class that answers web API requests for these documents: their own, else that of all. */
  static get webApiService(): WebApiServiceClass | undefined {
    return this.schema.webApiService ?? baseSchema.webApiService ?? documentServices.webApiService;
  }
  static set webApiService(service: WebApiServiceClass | string) {
    this.schema.webApiService = calls.serviceClass(service);
  }

  // ---- Copies and other forms ----

  /** The same document once more; its children only down to the level. */
  clone(childLevel?: number): this {
    return copies.clone(this, childLevel ?? 0);
  }
  /** A new document to insert, with the same values and its own keys. */
  duplicate(childLevel?: number): this {
    return copies.duplicate(this, childLevel ?? allLevels);
  }
  copyFrom(source: Document, options?: CopyOptions): void {
    copies.copyFrom(this, source, options ?? {});
  }
  /** Takes over another version of the document. A patch holds only what differs. */
  applyChanges(version: Document, options?: ChangeOptions): void {
    copies.applyChanges(this, version, options ?? {});
  }
  getAllDocuments(childLevel?: number): Document[] {
    return copies.allDocuments(this, childLevel ?? allLevels);
  }
  intoJSON(options?: writer.JsonOptions & { asString?: true }): string;
  intoJSON(options: writer.JsonOptions): any;
  intoJSON(options?: writer.JsonOptions): unknown {
    return writer.documentToJson(this, options ?? {});
  }
  override loadFromJSON(json: unknown, options?: writer.JsonOptions): void {
    reader.documentFromJson(this, json, options ?? {});
  }
  static fromJSON<D extends Document>(
    this: DocumentClass<D>,
    app: Session | undefined,
    json: unknown,
    options?: writer.JsonOptions,
  ): D {
    return reader.newFromJson(this, app, json, options ?? {});
  }
  static JSONReplacer(object: Document | Collection<any>, json: Row, options: writer.JsonOptions): void {
    writer.replaceKeys(object, json, options);
  }
  override getDebugInfo(childLevel?: number): Row {
    return copies.debugInfo(this, super.getDebugInfo(childLevel), childLevel ?? 0);
  }

  // ---- Changes by others ----

  /** Shows a saved document to everybody who has it open. */
  notifyDocUpdate(options?: NotifyOptions): void {
    const { app } = this;
    if (app) documentServices.recorder(app)?.notifyDocUpdate(this, options ?? {});
  }
  override handleDocUpdate(doc: Document): void {
    if (!copies.takeUpdate(this, doc)) return;
    super.handleDocUpdate(doc);
    for (const child of changes.heldCollections(this)) child.handleDocUpdate(doc);
  }

  // ---- Screens ----

  override updateElement(resetTimer?: boolean): void {
    if (this.datamap) super.updateElement(resetTimer);
  }
  override chgProp(element: RemElem, name: string, value: unknown): DataColumn | undefined {
    const column = super.chgProp(element, name, value);
    // Nobody waits for it; an error of its rules goes to the process's handler.
    if (column) this.validate({ reason: 'change', property: column.name, childLevel: 0 });
    return column;
  }
  override close(): void {
    super.close();
    changes.unlink(this);
  }
}
markKind(Document, 'document');
publish('Document', Document);
Collection.documentClass = Document as unknown as DocumentClass;

function granted(ask: () => boolean): boolean {
  try {
    return ask();
  } catch {
    return false; // whoever asked is refused, as by a lock that another has
  }
}
