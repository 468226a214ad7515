import { isRecord } from '../../shared/record.ts';
import { valueList } from '../../shared/value-list.ts';
import type { SyncMessage } from '../../shared/wire/sync-message.ts';
import { publish } from '../core/namespace.ts';
import { mostTold } from './phone-gate.ts';
import { SyncPlugin } from './sync-plugin.ts';
import type { Sync } from './sync.ts';
import { serializeObject } from './transport.ts';

const messageTypes = valueList({ log: 'log', warn: 'warn', error: 'error' });
type LineType = 'log' | 'warn' | 'error';

/** With breaks in a text, a phone could write lines that look like the app's own. */
const onOneLine = (text: string): string =>
  text.replace(/\p{Cc}/gu, (character) => JSON.stringify(character).slice(1, -1));

/** Dates stay dates. All else is text: the console would show a document with all that belongs to it. */
function valuesOf(args: readonly unknown[]): unknown[] {
  const text = JSON.stringify(args);
  if (text.length > mostTold) return [text.slice(0, mostTold)];
  return args.map((arg) => {
    if (isRecord(arg) && arg['type'] === 'dt') return new Date(String(arg['data']));
    return typeof arg === 'string' ? onOneLine(arg) : JSON.stringify(arg);
  });
}

/** Lines that a phone has the cloud write. */
export class SyncLog extends SyncPlugin {
  static readonly messageTypes = messageTypes;

  constructor(sync: Sync) {
    super(sync, 'log');
  }

  override log(...values: unknown[]): void {
    this.sendMessage('log', values);
  }
  warn(...values: unknown[]): void {
    this.sendMessage('warn', values);
  }
  error(...values: unknown[]): void {
    this.sendMessage('error', values);
  }
  sendMessage(type: LineType, values: unknown[]): void {
    const { sync } = this;
    if (!sync.isClientProxy()) return;
    const args = values.map((value) => serializeObject(value));
    sync.sendMessage({ ts: new Date(), class: this.id, type, args });
  }

  override onProxyMessage(message: SyncMessage): void {
    this.onClientMessage(message);
  }
  onClientMessage({ type, args }: SyncMessage): void {
    if (!messageTypes.decodeValue(type) || !Array.isArray(args)) return;
    console[type as LineType]({ tag: 'dtt', app: this.app }, 'A phone:', ...valuesOf(args));
  }
}
publish('SyncLog', SyncLog);
