import type { UiCommand } from '../../../shared/wire/ui-command.ts';

const changesTree = ({ id }: UiCommand): boolean => id === 'insertBefore' || id === 'removeChild';

/**
 * Takes out of the waiting property updates what newer updates of the same elements set again. One that echoes a client's own
 * change stays whole. While a change of the tree waits or comes, nothing behind it may replace what stands before it: pages are
 * selected by their index, which means another page afterwards.
 */
export function purge(queue: UiCommand[], incoming: UiCommand[]): void {
  if (queue.some(changesTree)) return;
  for (const command of incoming) {
    if (changesTree(command)) return;
    if (command.id !== 'updateElement') continue;
    for (let i = 0; i < queue.length; i++) {
      const waiting = queue[i]!;
      if (waiting.id !== 'updateElement' || waiting.obj !== command.obj) continue;
      const content = waiting.cnt as Content;
      if (content['clid']) continue;
      supersede(content, command.cnt as Content);
      if (!Object.keys(content).length) queue.splice(i--, 1);
    }
  }
}

type Content = Record<string, unknown>;

const isRecord = (value: unknown): value is Content =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** A record is only a part of its property: some entries of the style, a changed row of a list. */
function supersede(old: Content, newer: Content): void {
  for (const [name, value] of Object.entries(newer)) {
    const before = old[name];
    if (!isRecord(value)) delete old[name];
    else if (name === 'style' && isRecord(before)) {
      for (const entry of Object.keys(value)) delete before[entry];
      if (!Object.keys(before).length) delete old[name];
    }
  }
}
