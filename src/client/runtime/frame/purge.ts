import type { UiCommand } from '../../../shared/wire/ui-command.ts';

const changesTree = ({ id }: UiCommand): boolean => id === 'insertBefore' || id === 'removeChild';

/**
 * Takes out of the waiting property updates what newer updates of the same elements set again. Updates are not moved
 * past a change of the tree, and one that echoes a client's own change stays whole.
 */
export function purge(queue: UiCommand[], incoming: UiCommand[]): void {
  for (const command of incoming) {
    if (changesTree(command)) return;
    if (command.id !== 'updateElement') continue;
    const names = Object.keys(command.cnt as object);
    for (let i = 0; i < queue.length; i++) {
      const waiting = queue[i]!;
      if (changesTree(waiting)) return;
      if (waiting.id !== 'updateElement' || waiting.obj !== command.obj) continue;
      const content = waiting.cnt as Record<string, unknown>;
      if (content['clid']) continue;
      for (const name of names) delete content[name];
      if (!Object.keys(content).length) queue.splice(i--, 1);
    }
  }
}
