import type { SessionStats } from './types.ts';

/** How what was collected is spread over files. */

/** Entries of one file. */
export const sizeLimit = 500;

const open = '.json';
const closed = '__@.json';

export const nameOf = (id: string): string => id + open;
export const closedName = (name: string): string => name.replace(open, closed);
export const isClosed = (path: string): boolean => path.includes('__@');
export const isOpen = (path: string): boolean => path.endsWith(open) && !isClosed(path);

type Entries = Pick<SessionStats, 'events' | 'exceptions'>;

const countOf = ({ events, exceptions }: Entries): number => events.length + exceptions.length;

/** The entries of a file's text; nothing when it is no analytics file. */
export function entriesIn(text: string): Entries | undefined {
  try {
    const { events, exceptions } = JSON.parse(text) as Partial<Entries>;
    return Array.isArray(events) && Array.isArray(exceptions) ? { events, exceptions } : undefined;
  } catch {
    return undefined;
  }
}

export interface Merged {
  content: SessionStats;
  /** So many of the collected entries are in it, the oldest first. */
  taken: { events: number; exceptions: number };
  /** Others have no room in it. */
  isFull: boolean;
}

/** What a file holds after the next save; nothing when there is nothing to write. */
export function merge(file: Entries | undefined, collected: SessionStats): Merged | undefined {
  const before = file ?? { events: [], exceptions: [] };
  const total = countOf(before) + countOf(collected);
  if (!total) return undefined;
  const room = Math.max(sizeLimit - countOf(before), 0);
  const events = collected.events.slice(0, room);
  const exceptions = collected.exceptions.slice(0, room - events.length);
  return {
    content: {
      ...collected,
      events: [...before.events, ...events],
      exceptions: [...before.exceptions, ...exceptions],
    },
    taken: { events: events.length, exceptions: exceptions.length },
    isFull: total > sizeLimit,
  };
}
