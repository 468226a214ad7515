import { run, wait, type Resumer, type Waiting } from '../../shared/coroutine.ts';
import { isRecord } from '../../shared/record.ts';
import { after, type Timer } from '../../shared/timers.ts';
import { valueList } from '../../shared/value-list.ts';
import { raise } from '../../shared/waiting-methods.ts';
import type { SyncConnectOutcome } from '../../shared/wire/sync-envelope.ts';
import type { SyncMessage } from '../../shared/wire/sync-message.ts';
import { publish } from '../core/namespace.ts';
import type { Replacer } from '../documents/json-write.ts';
import { inSlices } from '../documents/slices.ts';
import { initMessage } from './messages.ts';
import { SyncPlugin } from './sync-plugin.ts';
import type { Sync } from './sync.ts';
import { deserializeError, deserializeObject, serializeError, serializeObject } from './transport.ts';

/** What the hook fills in instead of answering. */
export interface CommandResponse {
  result?: unknown;
  error?: unknown;
  /** Leaves out of documents what the other end may not see. */
  replacer?: Replacer | undefined;
}

/** A command that has got no answer: nobody knows whether it was done. */
export class LinkFailure extends Error {}

/** Commands from a phone to its cloud session, with answers. */
export class SyncCmd extends SyncPlugin {
  static readonly messageTypes = valueList({ cmd: 'cmd', res: 'res' });

  /** Milliseconds that an answer may take; without any it may take for ever. */
  declare commandTimeout: number;
  /** Who waits, by the command's `uid`. */
  declare readonly callbacks: Map<string, { callback: Resumer<unknown>; timeoutTimer: Timer | undefined }>;

  constructor(sync: Sync, id = 'cmd') {
    super(sync, id);
    this.commandTimeout = 30_000;
    Object.assign(this, { callbacks: new Map() });
  }

  /** Answers a command, with a result or through the response. */
  onCommand(_command: unknown, _response: CommandResponse, done?: Resumer<unknown>): Waiting<unknown> | void {
    done?.();
  }

  *sendCommand(command: unknown): Waiting<unknown> {
    const { sync, callbacks, commandTimeout } = this;
    if (!sync.enabled) throw new Error('Sync is disabled');
    const message = initMessage(sync, { type: 'cmd', cmd: command, class: this.id });
    const uid = message.uid!;
    return yield* wait((callback) => {
      const expire = (): void => {
        callbacks.delete(uid);
        callback(null, new LinkFailure(`Command timeout after ${commandTimeout} ms`));
      };
      callbacks.set(uid, {
        callback,
        timeoutTimer: commandTimeout > 0 ? after(commandTimeout, expire) : undefined,
      });
      sync.sendMessage(message);
    });
  }

  override onProxyMessage(message: SyncMessage): void {
    if (message.type === 'cmd') this.handleProxyCommand(message);
    else if (message.type === 'res') this.handleProxyCommandResponse(message);
  }

  override *fireOnConnect(outcome: SyncConnectOutcome): Waiting<void> {
    if (outcome.success !== true) this.connectionClosed();
    yield* super.fireOnConnect(outcome);
  }
  override fireOnDisconnect(): void {
    this.connectionClosed();
    super.fireOnDisconnect();
  }
  /** Nobody will answer those who wait. */
  connectionClosed(): void {
    const waiting = [...this.callbacks.values()];
    this.callbacks.clear();
    for (const { callback, timeoutTimer } of waiting) {
      timeoutTimer?.stop();
      callback(null, new LinkFailure('Connection closed'));
    }
  }

  fireOnCommand(command: unknown, response: CommandResponse): Waiting<unknown> {
    return raise(this, 'onCommand', command, response);
  }
  handleProxyCommand({ cmd, uid }: SyncMessage): void {
    run(this.answerTo(cmd), (result, error) => {
      const answer: SyncMessage = { type: 'res', cmdId: uid, class: this.id };
      if (error) answer['error'] = serializeError(error);
      else answer['result'] = result;
      this.sync.sendToProxy('msg', answer);
    });
  }
  private *answerTo(command: unknown): Waiting<unknown> {
    const response: CommandResponse = {};
    let result: unknown;
    try {
      result = yield* this.fireOnCommand(command, response);
    } catch (error) {
      throw response.error ?? error;
    }
    if (response.error) throw response.error;
    const { result: own = result, replacer } = response;
    return wrapped(yield* inSlices((slices) => serializeObject(own, replacer, slices)));
  }
  handleProxyCommandResponse({ cmdId, error, result }: SyncMessage): void {
    const entry = this.callbacks.get(cmdId as string);
    if (!entry) return; // too late, or for nobody here
    this.callbacks.delete(cmdId as string);
    entry.timeoutTimer?.stop();
    let value: unknown;
    let failure = deserializeError(error);
    try {
      value = deserializeObject(this.app, result);
    } catch (unreadable) {
      failure ??= unreadable;
    }
    entry.callback(value, failure);
  }
}
publish('SyncCmd', SyncCmd);

const wrapped = (form: unknown): unknown =>
  form && !(isRecord(form) && Object.hasOwn(form, 'data')) ? { data: form } : form;
