import { failureText } from '../../../shared/failure-text.ts';
import type { UiEvent } from '../../../shared/wire/ui-event.ts';
import { publish } from '../../core/namespace.ts';
import { state } from '../../core/process/state.ts';
import type { Trace } from '../../core/services.ts';
import type { Addressable, Session } from '../../core/session/session.ts';
import { captureConsole, traceLine, untraced } from './console-capture.ts';
import { convertValue, jsonText, parameterOf } from './convert.ts';
import { DTTItem } from './dtt-item.ts';
import { DTTRequest } from './dtt-request.ts';
import * as gates from './gates.ts';
import { countIteration, endLoop } from './loops.ts';
import { purgeSessionsInfo } from './purge.ts';
import { updateSessionInfo } from './session-index.ts';
import { sendTraceFile } from './trace-file.ts';
import * as margins from './types.ts';
import { ItemTypeMap, type TraceMode } from './types.ts';

interface Watched {
  value?: unknown;
  error?: string | undefined;
}

/**
 * The debug trace of a session: its requests, and in each what happened on the server side. Recording never fails and
 * never answers with a failure; an item that is refused is nothing.
 */
export class DTT implements Trace {
  static readonly ItemTypeMap = ItemTypeMap;
  static readonly CloseMargin = margins.closeMargin;
  static readonly ReuseMargin = margins.reuseMargin;
  static readonly MaxItems = margins.maxItems;
  static readonly AsyncLoopMargin = margins.asyncLoopMargin;
  static readonly DebugCycles = margins.debugCycles;
  /** For the database layer and for the viewer. */
  static readonly QueryRows = 10;
  static readonly WaitAsyncMargin = 5000;

  static readonly convertValue = convertValue;
  static readonly log = traceLine;
  static readonly updateSessionInfo = updateSessionInfo;
  static readonly purgeSessionsInfo = purgeSessionsInfo;

  readonly app: Session;
  /** Methods, statements and all parameters are recorded too. */
  fullTrace = false;
  appid: string | undefined;
  started: Date | undefined;
  /** Closed requests, kept while the app carries instrumented code. */
  reqList: DTTRequest[] = [];
  currRequest: DTTRequest | null = null;
  /** Set by the app's session: it carries instrumented code. */
  declare dttCode?: boolean;
  /** Set by the app: this session is never written to disk. */
  declare dontTrace?: boolean;
  declare dttFilter?: gates.RateFilter | undefined;
  declare dttTooManyItems?: { [R in gates.Rated]?: gates.RateWindow };
  declare exceptCount?: number;
  declare warnCount?: number;
  /** The last reading of each watched expression, by method and name. */
  declare watchValues?: Map<string | undefined, Map<string, Watched>>;
  /** The last statement that was not recorded: the next line or warning comes from there. */
  declare prevItemObjId?: string | undefined;
  declare lastParentItem?: DTTItem | undefined;
  private mode: TraceMode = 'off';

  constructor(app: Session) {
    this.app = app;
    captureConsole();
  }

  // ---- Off and on ----

  get enabled(): boolean {
    return this.mode !== 'off';
  }
  set enabled(on: boolean) {
    if (on) {
      if (this.mode === 'off') this.mode = 'live';
      return;
    }
    this.currRequest?.close(); // what it holds goes where it was recorded for
    this.currRequest = null;
    this.mode = 'off';
  }
  /** What is recorded goes to the session's trace file. */
  get traceEnabled(): boolean {
    return this.mode === 'auto';
  }
  set traceEnabled(on: boolean) {
    if (on) this.mode = 'auto';
    else if (this.mode === 'auto') this.mode = 'live';
  }
  /** The file waits for the end of a live debug session. */
  get traceWasEnabled(): boolean {
    return this.mode === 'liveOverAuto';
  }
  set traceWasEnabled(on: boolean) {
    if (on && this.mode === 'auto') this.mode = 'liveOverAuto';
    else if (!on && this.mode === 'liveOverAuto') this.mode = 'live';
  }

  /** Switches the trace to file; only processes of a host have one. */
  set enableDttTrace(on: boolean) {
    if (state.parentType !== 'master' || on === this.enabled) return;
    if (on) {
      this.mode = 'auto';
      this.appid = state.info?.id;
      updateSessionInfo(this.app);
    } else this.enabled = false;
  }

  /** Whether anything of the session may be written to disk. */
  canTraceSession(): boolean {
    const { sessionName } = this.app;
    if (!sessionName || this.dontTrace) return false;
    if (this.exceptCount || this.warnCount) return true;
    return gates.passesFilter(sessionName, this.app.getParameter('filterDttTrace'));
  }
  sendTraceFile(): void {
    sendTraceFile(this.app.id);
  }

  // ---- Requests ----

  /** Opens a request, or goes on with one that has just ended. */
  beginRequest(events?: UiEvent[]): void {
    if (!this.enabled) return;
    const open = this.currRequest;
    const isFresh = open && Date.now() - open.start.getTime() < margins.reuseMargin;
    if (open?.keepOpen() && isFresh) return;
    open?.close();
    this.currRequest = new DTTRequest(this);
    if (this.traceEnabled) return; // a file takes no events
    for (const event of events ?? []) {
      const target = event.obj ? this.app.eleMap[event.obj] : undefined;
      const objid = event.obj ? (target?.['pid'] as string | undefined) : this.appid;
      this.addItem(objid, ItemTypeMap.INFO, event.id, jsonText(withoutPassword(event, target)));
    }
  }

  /** Plans the close of a request, by default the open one; another batch may still join it. */
  endRequest(request?: DTTRequest): void {
    const ending = request ?? this.currRequest;
    if (!this.enabled || !ending) return;
    this.lastParentItem = undefined;
    ending.closeIn(margins.closeMargin, () => {
      if (this.currRequest === ending) this.currRequest = null;
    });
  }

  /** The first name counts. */
  setRequestName(name: string): void {
    if (this.enabled && this.currRequest) this.currRequest.name ||= name;
  }

  // ---- Items ----

  /** Records something. The outcome of a statement names the statement's item in place of a design id. */
  addItem(
    owner: string | DTTItem | undefined,
    type?: string,
    name?: string,
    msg?: unknown,
    parentItem?: DTTItem,
  ): DTTItem | undefined {
    if (!this.enabled) return undefined;
    const statement = owner instanceof DTTItem ? owner : undefined;
    const objid = statement ? statement.getID() : (owner as string | undefined);
    if (type === ItemTypeMap.ENTERMETH) (this.watchValues ??= new Map()).set(objid, new Map());
    if (!this.admits(type, objid, parentItem)) return undefined;

    const method = this.methodAround(type, parentItem);
    const known = statement?.parent ?? method?.parent;
    if (!known && !this.currRequest && !this.openForItem()) return undefined;
    const request = known ?? this.currRequest!;
    if (request.loopFilter) return undefined;
    if (request.items.length >= margins.maxItems) {
      this.reportFull(request, method);
      return undefined;
    }
    return this.record(request, new DTTItem(request, objid, type, name, msg, method));
  }

  private record(request: DTTRequest, item: DTTItem): DTTItem {
    if (this.prevItemObjId && (isReport(item) || item.type === ItemTypeMap.LOG)) {
      item.prevItemObjId = this.prevItemObjId;
      this.prevItemObjId = undefined;
    }
    request.add(item);
    if (request.itemsSent) this.endRequest(request); // the others have left: this one follows them
    return item;
  }

  private admits(type: string | undefined, objid: string | undefined, parentItem?: DTTItem): boolean {
    if (this.traceEnabled) {
      if (!gates.goesToFile(type, this.app.getParameter('logDttQueries') === 'true')) return false;
      this.countReport(type);
    }
    if (!this.fullTrace && gates.isDetail(type)) {
      if (type === undefined) this.prevItemObjId = objid;
      return false;
    }
    const rated = gates.ratedAs(type);
    const filter = this.dttFilter;
    if (!filter || !rated) return true;
    if (filter[rated] === false) return false;
    if (!gates.isTooMany((this.dttTooManyItems ??= {}), rated, Date.now())) return true;
    filter[rated] = false;
    this.addWarning(`STOP-${rated}`, gates.stopTexts[rated], parentItem);
    return false;
  }

  /** The index of traces tells how much went wrong in a session. */
  private countReport(type: string | undefined): void {
    if (type === ItemTypeMap.EXCEPTION) {
      this.exceptCount = (this.exceptCount ?? 0) + 1;
      updateSessionInfo(this.app, { exceptions: this.exceptCount });
    } else if (type === ItemTypeMap.WARNING) {
      this.warnCount = (this.warnCount ?? 0) + 1;
      updateSessionInfo(this.app, { warnings: this.warnCount });
    }
  }

  /** Instrumented code names no method around the entry of a method: it is that of the statement before. */
  private methodAround(type: string | undefined, given: DTTItem | undefined): DTTItem | undefined {
    const last = this.lastParentItem;
    this.lastParentItem = type === undefined ? given : undefined;
    return type === ItemTypeMap.ENTERMETH ? (last ?? given) : given;
  }

  /** Opens a request for something that happens outside of one; after a full request only when it has calmed down. */
  private openForItem(): boolean {
    const previous = this.reqList.at(-1);
    if (previous && previous.items.length >= margins.maxItems) {
      untraced(() => console.log('[DTT.addItem] Previous request was BIG'));
      const age = Date.now() - previous.start.getTime() - (previous.items.at(-1)!.dt ?? 0);
      if (age <= margins.asyncLoopMargin) {
        untraced(() => console.log(`[DTT.addItem] Delta too short: ${age} ms`));
        return false;
      }
    }
    this.beginRequest();
    this.endRequest();
    return true;
  }

  /** The last item of a full request says so. */
  private reportFull(request: DTTRequest, method: DTTItem | undefined): void {
    if (isReport(request.items.at(-1)!)) return;
    const text = 'Too many items... Debug stopped';
    if (this.traceEnabled) this.countReport(ItemTypeMap.EXCEPTION);
    const notice = new DTTItem(request, '', ItemTypeMap.EXCEPTION, 'Exception', undefined, method);
    this.addItemParam('message', text, this.record(request, notice));
    this.notify(text);
  }

  /** Tells the preview of whoever debugs. While only a file is written, the clients are strangers. */
  private notify(message: string, isWarning?: true): void {
    if (!this.traceEnabled) this.app.notifyClientError(message, isWarning);
  }

  /** Adds a value to an item; a variable of a statement only when it has changed. */
  addItemParam(name: string, value: unknown, item?: DTTItem): void {
    if (!this.enabled || !item || item.parent.loopFilter) return;
    if (!this.fullTrace && gates.hasDetailedParameters(item.type)) return;
    const parameter = parameterOf(name, value, gates.keepsTexts(item.type));
    if (item.type === undefined && item.parentItem instanceof DTTItem) {
      const last = (item.parentItem.lastParValues ??= new Map());
      const text = jsonText(parameter)!;
      if (last.get(name) === text) return;
      last.set(name, text);
    }
    (item.params ??= []).push(parameter);
  }

  /** Records the reading of a watched expression when it is another than the last one. */
  setWatchValue(
    name: string,
    value: unknown,
    objid: string,
    methodId: string,
    parentItem?: DTTItem,
    error?: unknown,
  ): void {
    const scope = this.enabled ? this.watchValues?.get(methodId) : undefined;
    if (!scope) return;
    const last: Watched = scope.get(name) ?? {};
    scope.set(name, last);
    if (error) {
      const err = failureText(error);
      if (err === last.error) return;
      last.error = err;
      this.addItem(objid, ItemTypeMap.WATCH, name, { err }, parentItem);
    } else if (!Object.is(value, last.value)) {
      scope.set(name, { value });
      this.addItem(objid, ItemTypeMap.WATCH, name, { value }, parentItem);
    }
  }

  /** Records an exception, once an error object, and tells the preview. */
  addException(owner: string | DTTItem, exception: unknown, parentItem?: DTTItem): void {
    if (!this.enabled) return;
    const { handled, stack } = fieldsOf(exception);
    if (handled) return;
    if (typeof exception === 'object' && exception) Reflect.set(exception, 'handled', true);
    const item = this.addItem(owner, ItemTypeMap.EXCEPTION, 'Exception', undefined, parentItem);
    const message = failureText(exception);
    this.addItemParam('message', message, item);
    if (stack) this.addItemParam('stack', stack, item);
    this.notify(message);
  }

  addWarning(owner: string | DTTItem, message: string, parentItem?: DTTItem): void {
    if (!this.enabled) return;
    const item = this.addItem(owner, ItemTypeMap.WARNING, 'Warning', undefined, parentItem);
    this.addItemParam('message', message, item);
    this.notify(message, true);
  }

  // ---- Loops of instrumented code ----

  /** Counts an iteration. The loop itself always goes on. */
  checkLoop(item?: DTTItem): true {
    if (item) countIteration(item);
    return true;
  }
  endLoop(id: string, parentItem?: DTTItem): void {
    endLoop(id, parentItem);
  }
}
publish('DTT', DTT);

const isReport = ({ type }: DTTItem): boolean =>
  type === ItemTypeMap.EXCEPTION || type === ItemTypeMap.WARNING;

const fieldsOf = (exception: unknown): { handled?: unknown; stack?: unknown } =>
  typeof exception === 'object' && exception ? exception : {};

/** The content of an event, without what was typed into a password field. Of one that is gone nobody knows what it was. */
function withoutPassword({ obj, content }: UiEvent, target: Addressable | undefined): unknown {
  if (!obj || (target && target['type'] !== 'password')) return content;
  if (typeof content !== 'object' || !content) return content;
  const { charCode, keyCode, which, ...rest } = content as Record<string, unknown>;
  return rest['name'] === 'value' ? { ...rest, value: '§' } : rest;
}
