import { failureText } from '../../../shared/failure-text.ts';
import { generateUID24 } from '../../../shared/ids.ts';
import { after, type Timer } from '../../../shared/timers.ts';
import { publish } from '../../core/namespace.ts';
import { deliver } from './delivery.ts';
import { DTTItem } from './dtt-item.ts';
import { jsonText, mostCharacters } from './convert.ts';
import type { DTT } from './dtt.ts';
import { warn } from './file-work.ts';
import { ItemTypeMap } from './types.ts';

/** A block of a loop whose iterations are counted. */
export interface Loop {
  item: DTTItem;
  cnt: number;
  filter: boolean;
}

/** Characters of a delivery. The text of everything that a request may hold would stop the process for long. */
const longestText = 16_000_000;

/** One unit of a session's work, such as a batch of client events, with all that happened in it. */
export class DTTRequest {
  declare parent: DTT;
  declare id: string;
  declare start: Date;
  /** Those that are still held: a trace to file lets them go once they are delivered. */
  declare items: DTTItem[];
  declare delta: number;
  declare fullTrace: boolean;
  declare name?: string;
  /** So many items have left; absent before the first delivery. */
  declare itemsSent?: number;
  declare timeStamp?: number;
  declare loops?: Loop[];
  /** So many loops keep items out. */
  declare loopFilter?: number;
  /** So many items were ever added. */
  declare count: number;
  declare private closing?: Timer | undefined;

  constructor(trace: DTT) {
    const previous = trace.reqList.at(-1);
    this.parent = trace;
    this.id = generateUID24();
    this.start = new Date();
    this.items = [];
    this.delta = previous
      ? this.start.getTime() - previous.start.getTime() + (previous.items.at(-1)?.dt ?? 0)
      : 0;
    this.fullTrace = trace.fullTrace;
    this.count = 0;
  }

  getID(): string {
    return `req-${this.id}`;
  }

  add(item: DTTItem): void {
    item.number = ++this.count;
    this.items.push(item);
  }

  /** Plans the close; a later plan replaces an earlier one. */
  closeIn(ms: number, then: () => void): void {
    this.keepOpen();
    this.closing = after(ms, () => {
      this.close();
      then();
    });
  }
  /** Takes the planned close back; false when there was none. */
  keepOpen(): boolean {
    const { closing } = this;
    closing?.stop();
    this.closing = undefined;
    return closing !== undefined;
  }

  /** Delivers what has come since the last delivery. */
  close(): void {
    this.keepOpen();
    if (!this.items.length) return;
    const trace = this.parent;
    if (!this.itemsSent) {
      if (trace.dttCode) trace.reqList.push(this);
      this.name ??= this.items.find(({ name }) => name)?.name ?? `Request ${trace.reqList.length}`;
    }
    this.timeStamp = Date.now();
    this.sendToIDE();
  }
  sendToIDE(): void {
    try {
      deliver(this);
    } catch (error) {
      warn(`Trace not delivered: ${failureText(error)}`, 'DTTRequest.sendToIDE');
    }
    this.itemsSent = this.count;
    if (this.parent.traceEnabled) this.items = [];
  }

  private unsent(): DTTItem[] {
    const released = this.count - this.items.length;
    return this.items.slice((this.itemsSent ?? 0) - released);
  }

  toJSON(): Record<string, unknown> {
    const { parent, closing, count, ...own } = this;
    return { ...own, items: this.unsent() };
  }
  /** The JSON text of what is to be delivered. When that is too long, its last item says how much was left out. */
  save(): string {
    const items = this.unsent();
    try {
      if (!mayBeLong(items)) return JSON.stringify(this);
    } catch {
      // Item by item, what has no JSON form is replaced.
    }
    const texts: string[] = [];
    let left = longestText;
    for (const item of items) {
      const text = item.save();
      if ((left -= text.length) < 0) break;
      texts.push(text);
    }
    const missing = items.length - texts.length;
    if (missing) {
      const message = `The last ${missing} of ${items.length} items were left out: their text is too long`;
      const notice = new DTTItem(this, '', ItemTypeMap.WARNING, 'Warning');
      notice.params = [{ _n: 'message', _v: message }];
      texts.push(notice.save());
    }
    const { items: _, ...own } = this.toJSON();
    return `${jsonText(own)!.slice(0, -1)},"items":[${texts.join()}]}`;
  }

  /** Builds a request again from its JSON text. */
  static load(text: string): DTTRequest {
    const { items, ...own } = JSON.parse(text) as DTTRequest;
    const request = Object.assign(Object.create(DTTRequest.prototype) as DTTRequest, own);
    request.start = new Date(own.start);
    const before = own.itemsSent ?? 0;
    request.items = items.map((item, i) =>
      Object.assign(Object.create(DTTItem.prototype) as DTTItem, item, {
        parent: request,
        number: before + i + 1,
      }),
    );
    request.count = before + items.length;
    return request;
  }

  /** Every method that was entered was left again. */
  isComplete(): boolean {
    const ofType = (wanted: string): number => this.items.filter(({ type }) => type === wanted).length;
    return ofType(ItemTypeMap.EXITMETH) >= ofType(ItemTypeMap.ENTERMETH);
  }
}
publish('DTTRequest', DTTRequest);

const lengthOf = (value: unknown): number => (typeof value === 'string' ? value.length : 0);

/** A quick look at where long texts are: in parameters, and somewhere in console lines. */
function mayBeLong(items: DTTItem[]): boolean {
  let length = 0;
  for (const { msg, params = [] } of items) {
    length += typeof msg === 'object' ? mostCharacters : lengthOf(msg);
    for (const { _v } of params) length += lengthOf(_v);
  }
  return length > longestText;
}
