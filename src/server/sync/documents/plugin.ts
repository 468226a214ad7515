import { wait, type Resumer, type Waiting } from '../../../shared/coroutine.ts';
import { valueList } from '../../../shared/value-list.ts';
import { commandTypes } from '../../../shared/wire/document-command.ts';
import { publish } from '../../core/namespace.ts';
import type { Collection } from '../../documents/collection.ts';
import type { Document } from '../../documents/document.ts';
import type { CallOptions, DocumentClass, LoadOptions, SaveOptions } from '../../documents/types.ts';
import type { Sync } from '../channel.ts';
import { SyncCmd, type CommandResponse } from '../command.ts';
import { SyncPlugin } from '../plugin.ts';
import * as client from './remote-client.ts';
import * as server from './remote-server.ts';

export interface SyncFailure {
  error?: unknown;
  doc?: Document;
  /** It happened on the cloud, or on the way there. */
  serverSide?: boolean;
}

/** Carries documents between a phone's session and its cloud session. */
export class SyncDO extends SyncPlugin {
  static readonly messageTypes = valueList({ error: 'error', docUpdate: 'docUpdate' });
  static readonly commandTypes = valueList(commandTypes);
  /** The classes that phones keep in their own database. */
  static docToSync: string[] = [];

  /** Commands with their answers. */
  declare readonly cmd: SyncCmd;

  constructor(sync: Sync) {
    super(sync, 'DO');
    const cmd = new SyncCmd(sync, 'cmdDO');
    cmd.onCommand = (command, response) => this.onCommand(command, response);
    Object.assign(this, { cmd });
    sync.addPlugin(cmd);
  }

  get commandTimeout(): number {
    return this.cmd.commandTimeout;
  }
  set commandTimeout(ms: number) {
    this.cmd.commandTimeout = ms;
  }

  // ---- Hooks ----

  onError(_failure: SyncFailure): void {}
  /** On the cloud, before anything that a phone asks for is done. */
  onRemoteCall(
    _target: unknown,
    _method: string,
    _args: unknown[],
    _options: server.RemoteCallOptions,
    done?: Resumer<unknown>,
  ): Waiting<void> | void {
    done?.();
  }

  // ---- Commands ----

  /** Fails with an error that says it comes from the cloud. */
  *sendCommand(command: unknown): Waiting<unknown> {
    try {
      return yield* this.cmd.sendCommand(command);
    } catch (error) {
      if (typeof error === 'object' && error) Object.assign(error, { serverSide: true });
      this.fireOnError({ error });
      throw error;
    }
  }
  /** A command that nobody here knows stays without an answer. */
  *onCommand(command: unknown, response: CommandResponse): Waiting<unknown> {
    return yield* server.handle(this, command, response) ?? wait(() => {});
  }
  fireOnError(failure: SyncFailure): void {
    this.onError(failure);
  }

  // ---- Documents that live on the cloud ----

  *remoteLoad(coll: Collection<any>, options: LoadOptions): Waiting<Collection<any>> {
    return yield* client.load(this, coll, options);
  }
  *remoteSave(doc: Document, options: SaveOptions): Waiting<boolean> {
    return yield* client.save(this, doc, options);
  }
  *remoteCall(
    target: Document | DocumentClass,
    method: string,
    args: readonly unknown[],
    options: CallOptions,
  ): Waiting<unknown> {
    return yield* client.call(this, target, method, args, options);
  }
  disallowedRemoteCall(target: unknown): string | undefined {
    return server.refusalOf(target);
  }
}
publish('SyncDO', SyncDO);
