import type { Waiting } from '../../shared/coroutine.ts';
import { raise } from '../../shared/waiting-methods.ts';
import type { SyncConnectOutcome, SyncConnectParams } from '../../shared/wire/sync-envelope.ts';
import type { SyncMessage } from '../../shared/wire/sync-message.ts';
import { log } from '../core/process/log.ts';
import { raiseLater } from '../core/process/turns.ts';
import { mostTold } from './phone-gate.ts';
import type { MessagesLoading } from './sync-plugin.ts';
import type { Sync } from './sync.ts';

/**
 * The hooks of the app and of the plugins. Of the connection hears the app first, then each plugin, one after the other; of a
 * message only the plugin whose it is, or the app.
 */

/** What a hook does with the parameters counts, also when it fails later. */
export function* raiseBeforeConnect(sync: Sync, params: SyncConnectParams): Waiting<void> {
  for (const hook of [
    () => raise(sync, 'beforeConnect', params),
    ...sync.plugins.map((plugin) => () => raise(plugin, 'fireBeforeConnect', params)),
  ]) {
    try {
      yield* hook();
    } catch (error) {
      raiseLater(sync.app, error);
    }
  }
}

export function* raiseOnConnect(sync: Sync, outcome: SyncConnectOutcome): Waiting<void> {
  let failure: unknown;
  for (const hook of [
    () => raise(sync, 'onConnect', outcome),
    ...sync.plugins.map((plugin) => () => raise(plugin, 'fireOnConnect', outcome)),
  ]) {
    try {
      yield* hook();
    } catch (error) {
      failure ??= error;
    }
  }
  // While the phone goes on trying, whoever waits for the link still hopes.
  if (!(outcome.timeout && outcome.attempts)) {
    for (const answer of sync.connectCallbacks.splice(0)) answer(outcome.success);
  }
  if (failure) throw failure;
}

export function raiseOnDisconnect(sync: Sync): void {
  const { app, perfLog } = sync;
  perfLog.log['disconnectTS'] = new Date();
  sync.onDisconnect();
  for (const plugin of sync.plugins) plugin.fireOnDisconnect();
  if (sync.performanceLogEnabled) {
    if (sync.isClientProxy()) app.analytics.logSyncPerformance(perfLog.log);
    else if (perfLog.log['hasErrors']) {
      const text = JSON.stringify(perfLog.log);
      const data = text.length > mostTold ? { beginning: text.slice(0, mostTold) } : perfLog.log;
      log('WARN', "Synchronization's session ended with errors", 'Sync.fireOnDisconnect', data);
    }
  }
  for (const answer of sync.disconnectCallbacks.splice(0)) answer();
}

/** Decides who gets the message. */
export function* raiseOnMessageFiltering(
  sync: Sync,
  message: SyncMessage,
  options: { match: boolean },
): Waiting<void> {
  const plugin = sync.pluginOf(message);
  if (plugin) yield* raise(plugin, 'fireOnMessageFiltering', message, options);
  else yield* raise(sync, 'onMessageFiltering', message, options);
}

/** Decides which messages are loaded for a phone. */
export function* raiseOnMessagesLoading(
  sync: Sync,
  handler: string,
  options: MessagesLoading,
): Waiting<void> {
  const plugin = sync.pluginOf({ class: handler });
  if (plugin) yield* raise(plugin, 'fireOnMessagesLoading', options);
  else yield* raise(sync, 'onMessagesLoading', options);
}
