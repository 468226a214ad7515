import { isRecord } from '../../../shared/record.ts';
import type { SyncMessage } from '../../../shared/wire/sync-message.ts';
import type { Row } from '../../database/model/query.ts';
import { Document } from '../../documents/document.ts';
import type { NotifyOptions } from '../../documents/gateway.ts';
import { Alarm } from '../alarm.ts';
import { withState } from '../transport.ts';
import type { SyncDO } from './sync-do.ts';

/** Shows saved documents to everybody who has them open, in this session and in the others. */

const form = { ...withState, childLevel: 0 };

export function notifySessions(plugin: SyncDO, doc: Document, options: NotifyOptions): void {
  const message: SyncMessage = {
    type: 'docUpdate',
    class: plugin.id,
    options,
    topics: 'topics' in options ? options.topics : '*',
    fromProxy: true,
    doc: doc.intoJSON(form) as Row,
  };
  // Nobody is shown what may still be undone.
  doc.afterCommit(() => plugin.handleDocUpdate(message));
}

export class Updates {
  readonly #plugin: SyncDO;
  /** In the order in which they came. */
  #waiting: Document[] = [];
  #lastAt: number | undefined;
  readonly #delivery = new Alarm();

  constructor(plugin: SyncDO) {
    this.#plugin = plugin;
  }

  showDocument(message: SyncMessage): void {
    const plugin = this.#plugin;
    const { app, sync, docUpdateCacheTimeout: longest, docUpdateCacheSize: most } = plugin;
    const doc = Document.fromJSON(app, message['doc'], form);
    const { allSessions, ...options } = isRecord(message['options']) ? message['options'] : {};
    if (allSessions && !app.runsLocally()) sync.sendMessage({ ...message, options });
    (doc.class as unknown as typeof Document).clearCache.call(doc.class, doc.getCacheId());

    this.#waiting.push(doc);
    const now = performance.now();
    const isDue =
      (this.#lastAt !== undefined && longest !== undefined && now - this.#lastAt >= longest) ||
      (most !== undefined && this.#waiting.length >= most);
    if (isDue) return this.#deliver();
    this.#lastAt = now;
    if (!this.#delivery.isSet) this.#delivery.set(longest ?? 0, () => this.#deliver());
  }

  #deliver(): void {
    this.#delivery.stop();
    this.#lastAt = undefined;
    for (const doc of this.#waiting.splice(0)) {
      this.#plugin.app.handleDocUpdate(doc);
      doc.setOriginal(0);
      doc.loaded = true;
    }
  }
}
