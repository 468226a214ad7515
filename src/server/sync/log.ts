import { valueList } from '../../shared/value-list.ts';
import type { SyncMessage } from '../../shared/wire/sync-message.ts';
import { publish } from '../core/namespace.ts';
import type { Sync } from './channel.ts';
import { SyncPlugin } from './plugin.ts';
import { deserializeObject, serializeObject } from './transport.ts';

const messageTypes = valueList({ log: 'log', warn: 'warn', error: 'error' });
type LineType = 'log' | 'warn' | 'error';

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
    const values = args.map((value) => deserializeObject(this.app, value));
    console[type as LineType]({ tag: 'dtt', app: this.app }, ...values);
  }
}
publish('SyncLog', SyncLog);
