import type { DataMap } from '../../datamap/datamap.ts';
import { Document } from '../../documents/document.ts';
import { isDocument } from '../../documents/kinds.ts';
import { applyDelta, inner, type Entries, type PerformanceLog, type UpdateOptions } from '../performance.ts';
import { serializeError } from '../transport.ts';
import type { SyncDO } from './sync-do.ts';

/** The documents' entries in the log of a connection. */
export class DocumentPerformanceLog {
  readonly syncDO: SyncDO;
  readonly baseLog: PerformanceLog;

  constructor(syncDO: SyncDO) {
    this.syncDO = syncDO;
    this.baseLog = syncDO.sync.perfLog;
  }
  get #isOn(): boolean {
    return this.baseLog.isOn;
  }

  // ---- Changes ----

  /** One received change was applied, begun at that time, or has failed. */
  variation(result: unknown): void {
    if (!this.#isOn) return;
    const { id } = this.syncDO;
    const section = this.baseLog.getDiff(id);
    const delta: Entries = {};
    if (typeof result === 'number')
      delta['variationsSavingMS'] = ((section['variationsSavingMS'] as number) ?? 0) + Date.now() - result;
    else {
      delta['variationsSavingErrors'] = ((section['variationsSavingErrors'] as number) ?? 0) + 1;
      if (!section['variationsSavingFirstErrorTS']) {
        this.baseLog.hasErrors();
        delta['variationsSavingFirstErrorTS'] = new Date();
        delta['variationsSavingFirstError'] = isDocument(result)
          ? result.getDocErrors(0)
          : serializeError(result);
      }
    }
    this.update(delta, { full: false, handler: id, send: 'delayed' });
  }
  diffLoadingStartID(): void {
    const { id, sync } = this.syncDO;
    if (!this.#isOn || sync.isClientProxy() || this.baseLog.getDiff(id)['loading']?.endTS) return;
    const startID = sync.lastMessageSent.get(id);
    this.update({ startID }, { full: false, handler: id, send: 'delayed' });
  }
  diffLoadingEnd(error?: unknown): void {
    if (!this.#isOn) return;
    const { id } = this.syncDO;
    delete this.baseLog.getDiff(id)['endTS'];
    this.baseLog.diffEnd(id, error);
  }

  // ---- Whole classes ----

  fullStart({ manual, resumed }: { manual?: boolean; resumed?: boolean }): void {
    if (!this.#isOn) return;
    const run = this.getFull();
    Object.assign(run, { startTS: new Date(), ...(manual && { manual }), ...(resumed && { resumed }) });
    this.update(run, { full: true, send: true });
  }
  fullEnd(error?: unknown): void {
    this.#end(error, {});
  }
  fullClassStart(className: string): void {
    if (!this.#isOn) return;
    if (!this.#isFullRun) this.fullStart({ manual: true });
    this.update({ startTS: new Date() }, { full: true, className, send: 'delayed' });
  }
  fullClassProgress(className: string, page: DataMap<any>, startTS: number): void {
    if (!this.#isOn) return;
    const record = this.getFullClass(className);
    const sum = (name: string, more: number): Entries => ({ [name]: ((record[name] as number) ?? 0) + more });
    const { elapsedTimes } = page;
    const delta = {
      ...sum('loadQueriesCount', 1),
      ...sum('loadQueriesMS', elapsedTimes?.qry ?? 0),
      ...sum('recordsCount', page.length),
      ...sum('saveQueriesMS', Date.now() - startTS),
    };
    this.update(delta, { full: true, className, send: 'delayed' });
  }
  fullClassEnd(given: string, error?: unknown): void {
    const className = given.startsWith('"') ? Document.parseDNA(given).className : given;
    this.#end(error, { className });
    if (!this.#isFullRun) this.fullEnd(error);
  }
  #end(error: unknown, options: UpdateOptions): void {
    if (!this.#isOn) return;
    if (error) this.baseLog.hasErrors();
    const delta = { endTS: new Date(), ...(error ? { error: serializeError(error) } : {}) };
    this.update(delta, { full: true, ...options, send: true });
  }
  get #isFullRun(): boolean {
    return this.syncDO.isSynchronizing();
  }

  getFullClass(className: string): Entries {
    return inner(inner(this.getFull(), 'classes'), className);
  }
  /** The run that goes on, or else a new one. */
  getFull(): Entries {
    const own = inner(this.baseLog.log, this.syncDO.id);
    const runs: Entries[] = Array.isArray(own['full']) ? own['full'] : (own['full'] = []);
    const last = runs.at(-1);
    if (last && !last['endTS']) return last;
    const run = {};
    runs.push(run);
    return run;
  }

  /** Enters what this end or the other one has to say. */
  update(delta: Entries, options: UpdateOptions): void {
    if (!this.#isOn) return;
    if (options.full !== true) return this.baseLog.update(delta, options);
    const { className, send } = options;
    const target = className === undefined ? this.getFull() : this.getFullClass(className);
    if (delta !== target) applyDelta(target, delta);
    if (send) this.baseLog.sendUpdate(delta, { ...options, handler: this.syncDO.id });
  }
}
