import type { Waiting } from '../../shared/coroutine.ts';
import { raise } from '../../shared/waiting-methods.ts';
import type { SyncConnectOutcome, SyncConnectParams } from '../../shared/wire/sync-envelope.ts';
import { log } from '../core/process/log.ts';
import { raiseLater } from '../core/process/turns.ts';
import type { Sync } from './sync.ts';
import { mostTold } from './phone-gate.ts';

/** What happens to the connection, told to the channel's own hooks and then to each plugin, one after the other. */

/** Runs a hook of the channel or a plugin, and waits for its end if it waits. */
export const ask: (owner: object, name: string, ...args: unknown[]) => Waiting<unknown> = raise;

/** What a hook does with the parameters counts, also when it fails later. */
export function* beforeConnect(sync: Sync, params: SyncConnectParams): Waiting<void> {
  for (const [owner, hook] of [
    [sync, 'beforeConnect'],
    ...sync.plugins.map((plugin) => [plugin, 'fireBeforeConnect'] as const),
  ] as const) {
    try {
      yield* ask(owner, hook, params);
    } catch (error) {
      raiseLater(sync.app, error);
    }
  }
}

export function* connected(sync: Sync, outcome: SyncConnectOutcome): Waiting<void> {
  let failure: unknown;
  for (const [owner, hook] of [
    [sync, 'onConnect'],
    ...sync.plugins.map((plugin) => [plugin, 'fireOnConnect'] as const),
  ] as const) {
    try {
      yield* ask(owner, hook, outcome);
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

export function disconnected(sync: Sync): void {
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
