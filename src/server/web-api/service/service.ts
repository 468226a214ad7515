import type { Waiting } from '../../../shared/coroutine.ts';
import { raise } from '../../../shared/waiting-methods.ts';
import type { RequestInfo } from '../../../shared/wire/request-info.ts';
import { publish } from '../../core/namespace.ts';
import { log } from '../../core/process/log.ts';
import { state } from '../../core/process/state.ts';
import type { Session } from '../../core/session/session.ts';
import { formatMessage } from '../../core/text/messages.ts';
import type { Row } from '../../database/model/query.ts';
import { Collection } from '../../documents/collection.ts';
import type { Document } from '../../documents/document.ts';
import { newFromJson } from '../../documents/json-read.ts';
import { documentServices } from '../../documents/gateway.ts';
import type { Attribute, JsonOptions, Replacer } from '../../documents/json-write.ts';
import type { DocumentProperty } from '../../documents/schema.ts';
import { actionTypes } from '../names.ts';
import { parseAddress, type ApiAddress } from './address.ts';
import * as answers from './answer.ts';
import * as bodies from './body.ts';
import { errorTypes, isRefused, ApiRefusal, type ErrorType } from './errors.ts';
import { parseFilter, type Expression } from './expression.ts';
import { criteriaOf, filtersOf, type Criterion, type FilterChecks } from './filter.ts';
import * as checks from './request.ts';
import { valueFromJson, valueFromUrl, valueToJson, type ValueKind } from './values.ts';

/** What leaves; a hook may change it. */
export interface ApiResponse {
  code: number;
  body?: unknown;
  headers: Record<string, string>;
}

/** The checks of the query's options. All others are not implemented. */
const optionChecks = {
  $filter: 'validateQueryFilter',
  $select: 'validateQuerySelect',
  $orderby: 'validateQueryOrderBy',
  $count: 'validateQueryInlineCount',
  $top: 'validateQueryTop',
  $skip: 'validateQuerySkip',
  $skiptoken: 'validateQuerySkipToken',
} as const;

/**
 * Documents over the web, in the manner of OData. One instance serves one request. An app derives from it to change hooks or
 * single steps: a check answers true to go on; one that answers false has called `sendError` itself. The checks here end a
 * request with a `ApiRefusal`.
 */
export class WebApiService implements FilterChecks {
  static readonly errorTypes = errorTypes;
  static readonly actionTypes = actionTypes;

  readonly app: Session;
  declare request: RequestInfo;
  declare address: ApiAddress;
  declare appName: string;
  declare response?: ApiResponse;
  declare lastError?: unknown;
  /** Leaves out of documents what may not be seen. */
  declare hiding?: Replacer | undefined;
  readonly action: checks.Action;
  readonly answer: bodies.Answer;

  constructor(app: Session) {
    this.app = app;
    this.action = { options: { accept: {}, prefer: {} } } as checks.Action;
    this.answer = {};
  }

  // ---- Hooks ----

  onNewRequest(_request: RequestInfo): Waiting<void> | void {}
  /** After the checks; the document is loaded if something is to be done with it. */
  onHandleRequest(_request: RequestInfo, _action: checks.Action): Waiting<void> | void {}
  /** Before the answer leaves. */
  onRequestResult(_request: RequestInfo, _response: ApiResponse): Waiting<void> | void {}

  *processRequest(request: RequestInfo): Waiting<void> {
    this.request = request;
    try {
      yield* raise(this, 'onNewRequest', request);
      if (this.app.responseDue && this.validateRequest()) yield* this.handleRequest();
    } catch (error) {
      if (error instanceof ApiRefusal) yield* this.sendError(error.status, error.type, error.args);
      else yield* this.sendError(500, error);
    }
  }

  // ---- Checks ----

  validateRequest(): boolean {
    const { request, action } = this;
    action.class = checks.publishedClass(request.class!);
    const [, appName = '', ...resource] = request.url!.split('/');
    this.appName = appName;
    try {
      this.address = parseAddress(resource.join('/'));
    } catch {
      throw new ApiRefusal(400, 'malformedRequest');
    }
    const isGood =
      this.validatePath() &&
      this.validateQuery() &&
      this.validateBody() &&
      this.validateMethod() &&
      this.validateHeaders();
    if (isGood) action.type = checks.typeOf(action, request.method!);
    return isGood;
  }

  validatePath(): boolean {
    const { key, step } = this.address;
    return (!(key ?? step) || this.validateNagivation()) && this.validateResource();
  }
  validateNagivation(): boolean {
    const { step } = this.address;
    if (!this.validateKeys()) return false;
    if (!step) return true;
    return step.includes('.') ? this.validateMethodNavigation(step) : this.validateCollectionNavigation(step);
  }
  validateKeys(): boolean {
    if (this.address.key) checks.checkKeys(this, this.address.key);
    return true;
  }
  validateResource(): boolean {
    const { resource } = this.address;
    checks.checkResource(this, this.address);
    return !resource.includes('__') || this.validateMethodNavigation(resource);
  }
  validateMethodNavigation(token: string): boolean {
    checks.checkMethod(this, token);
    return true;
  }
  validateCollectionNavigation(token: string): boolean {
    checks.checkCollection(this, token);
    return true;
  }

  validateQuery(): boolean {
    return this.address.options.every(({ name, value, raw }) => {
      const check = Object.hasOwn(optionChecks, name) && optionChecks[name as keyof typeof optionChecks];
      if (check) return this[check](value);
      if (name.startsWith('$')) throw new ApiRefusal(501, 'notImplemented', raw);
      return this.validateQueryCustomQueryOption(name, value);
    });
  }
  validateQueryFilter(text: string): boolean {
    let expression: Expression;
    try {
      expression = parseFilter(text);
    } catch {
      throw new ApiRefusal(400, 'badValueOption', '$filter', text);
    }
    Object.assign(this.action.options, filtersOf([this.validateQueryExpression(expression)].flat()));
    return true;
  }
  validateQueryExpression(expression: Expression): Criterion | Criterion[] {
    return criteriaOf(expression, this);
  }
  validateQueryExpressionIdentifier({ is, raw }: Expression): DocumentProperty {
    if (is !== 'name' || !/^\w+$/.test(raw)) throw new ApiRefusal(501, 'notImplemented', raw);
    return checks.queriedProperty(this, raw, raw);
  }
  validateQueryExpressionLiteral({ is, raw }: Expression, property: DocumentProperty): unknown {
    // A text without its quotes looks like a name.
    if (is !== 'literal' && is !== 'name') throw new ApiRefusal(501, 'notImplemented', raw);
    const value = this.convertValueFromUrl(raw, property) ?? null;
    if (value === null) throw new ApiRefusal(400, 'badValueProperty', property.name, raw);
    return value;
  }
  criterionText(value: unknown, { datatype }: DocumentProperty, exact?: boolean): string {
    const format = datatype === 'dt' && !exact ? { format: 'YYYY-MM-DD' } : {};
    return String(this.app.locale.convertValue(value, { srcDT: datatype!, dstDT: 'vc', ...format }));
  }
  validateQuerySelect(list: string): boolean {
    checks.readSelect(this, list);
    return true;
  }
  validateQueryOrderBy(list: string): boolean {
    checks.readOrder(this, list);
    return true;
  }
  validateQueryInlineCount(text: string): boolean {
    if (text !== 'true' && text !== 'false') throw new ApiRefusal(400, 'badValueOption', '$count', text);
    this.action.options.preCount = text === 'true';
    return true;
  }
  validateQueryTop(text: string): boolean {
    this.action.options.maxRows = checks.readCount('$top', text);
    return true;
  }
  validateQuerySkip(text: string): boolean {
    this.action.options.offset = checks.readCount('$skip', text);
    return true;
  }
  validateQuerySkipToken(text: string): boolean {
    checks.readSkipToken(this, text);
    return true;
  }
  validateQueryCustomQueryOption(name: string, value: string): boolean {
    if (name !== 'childLevel') throw new ApiRefusal(400, 'unknownOption', name);
    this.action.options.childLevel = checks.readCount(name, value);
    return true;
  }

  validateBody(): boolean {
    return checks.checkBody(this);
  }
  validateDocument(): boolean {
    const { action, app, request } = this;
    action.newDoc = newFromJson(action.class, app, request.body, this.readingOptions());
    return true;
  }
  validateParameters(): boolean {
    checks.readParameters(this);
    return true;
  }
  validateMethod(): boolean {
    checks.checkPermission(this);
    return true;
  }
  validateHeaders(): boolean {
    return this.validateHeaderAccept() && this.validateHeaderPrefer() && this.validateHeaderAcceptLanguage();
  }
  validateHeaderAccept(): boolean {
    const { accept } = this.request.headers ?? {};
    if (accept) checks.readAccept(this, String(accept));
    return true;
  }
  validateHeaderPrefer(): boolean {
    const { prefer } = this.request.headers ?? {};
    if (prefer) checks.readPrefer(this, String(prefer));
    return true;
  }
  validateHeaderAcceptLanguage(): boolean {
    const language = this.request.headers?.['accept-language'];
    this.app.locale.setLanguage(language === undefined ? undefined : String(language));
    return true;
  }

  // ---- Handling ----

  *preHandleRequest(): Waiting<boolean> {
    return yield* answers.prepare(this);
  }
  *handleRequest(): Waiting<void> {
    this.hiding = yield* documentServices.hiding(this.app);
    if (!(yield* this.preHandleRequest())) return;
    yield* raise(this, 'onHandleRequest', this.request, this.action);
    if (!this.app.responseDue) return;
    switch (this.action.type!) {
      case 'loadChildCollection':
        return yield* this.handleLoadChildCollection();
      case 'loadDocument':
        return yield* this.handleLoadDocument();
      case 'loadCollection':
        return yield* this.handleLoadCollection();
      case 'callMethod':
        return yield* this.handleCallMethod();
      case 'saveDocument':
        return yield* this.handleSaveDocument();
    }
  }
  *handleLoadDocument(): Waiting<void> {
    yield* answers.loadDocument(this);
  }
  *handleLoadCollection(): Waiting<void> {
    yield* answers.loadRows(this, new Collection<any>(this.app, this.action.class));
  }
  *handleLoadChildCollection(): Waiting<void> {
    yield* answers.loadRows(this, this.action.doc!.getColl(this.action.collection!));
  }
  *handleSaveDocument(): Waiting<void> {
    yield* answers.save(this);
  }
  *handleCallMethod(): Waiting<void> {
    yield* answers.call(this);
  }

  // ---- Answers ----

  /** The error is an exception, a text or an entry of `errorTypes`, whose places the arguments fill. What the app refuses is 403. */
  *sendError(
    status: number,
    error?: unknown,
    args?: readonly unknown[],
    headers?: Record<string, string>,
  ): Waiting<void> {
    const answer: ErrorType & { innererror?: object } = { ...errorTypes.unknownError };
    let code = status || 500;
    if (isRefused(error)) {
      code = 403;
      Object.assign(answer, { message: error.message });
    } else if (error instanceof Error) {
      const { message, stack } = error;
      this.app.dttobj.addException('', error);
      log('WARN', `Web API exception: ${message}`, 'WebApiService', { sid: this.app.id, stack });
      // A stack tells strangers how the app is made.
      Object.assign(answer, { message }, state.parentType === 'ide' && { innererror: { stack } });
    } else Object.assign(answer, typeof error === 'string' ? { message: error } : error);
    const message = args ? formatMessage(answer.message, args, '|') : answer.message;
    yield* this.sendResponse(code, { error: { ...answer, message } }, headers);
  }
  *sendResponse(code: number, body?: unknown, headers?: Record<string, string>): Waiting<void> {
    if (!this.app.responseDue) return;
    const type: Record<string, string> = body ? { 'Content-Type': 'application/json' } : {};
    const response = { code, body, headers: { 'OData-Version': '4.0', ...type, ...headers } };
    this.response = response;
    try {
      yield* raise(this, 'onRequestResult', this.request, response);
    } catch (error) {
      if (!this.lastError) {
        this.lastError = error;
        return yield* this.sendError(500, error);
      }
    }
    const ready = yield* bodies.readyToLeave(response.body);
    if (this.app.responseDue) this.app.sendResponse(response.code, ready, { headers: response.headers });
  }
  /** The answer's body, for a document, a collection or the result of a method. */
  serializeBody(value: unknown, datatype?: unknown): Row {
    return bodies.bodyOf(this, value, datatype);
  }
  getContext(value: unknown, datatype?: unknown): string | undefined {
    const context = bodies.contextOf(value, datatype);
    return context && `${this.getUrlDomain()}/${this.appName}/$metadata#${context}`;
  }

  // ---- Forms ----

  readingOptions(): JsonOptions {
    return {
      replacer: (object, attribute) => this.jsonParseReplacer(object, attribute),
      onUnknown(name) {
        throw new ApiRefusal(400, 'unknownProperty', name);
      },
    };
  }
  jsonParseReplacer(object: Document | Collection<any>, attribute: Attribute): void {
    if (attribute.name) checks.readAttribute(this, object, attribute);
  }
  jsonStringifyReplacer(object: Document | Collection<any>, attribute: Attribute): void {
    bodies.writeAttribute(this, object, attribute);
  }
  /** Null for a text that is no literal of the property. */
  convertValueFromUrl(text: string, property: ValueKind): unknown {
    return valueFromUrl(text, property, this.app.locale);
  }
  /** Nothing for a value that the property can't have, and null for none. */
  convertValueFromJSON(value: unknown, property: ValueKind): unknown {
    return valueFromJson(value, property, this.app.locale);
  }
  convertValueToJSON(stored: unknown, written: unknown, property: ValueKind): unknown {
    return valueToJson(stored, written, property, this.app.locale);
  }
  getUrlDomain(): string {
    const { protocol, host } = this.request;
    return `${protocol}://${host}`;
  }
  /** The address of a document; nothing when its class is not published. */
  getDocId(doc: Document): string | undefined {
    return bodies.idOf(this, doc);
  }
}
publish('WebApiService', WebApiService);
