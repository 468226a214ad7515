import v8 from 'node:v8';

const MB = 1024 * 1024;

/** Above this share of its memory a process takes no newcomers: those who are inside need the rest. */
const share = 0.8;

/**
 * What V8 keeps for new objects, in megabytes: that is part of its limit, and tells nothing of what is there to stay. With its own
 * 16 MB, what many members wait for at once counts as old before it is answered, and clearing that away takes a third of the app
 * process's time.
 */
export const young = { host: 16, app: 64 };

/** So many sessions may wait for clients that have gone. Each takes half a megabyte, and all a fourth of the memory. */
export const mostWaiting = v8.getHeapStatistics().heap_size_limit / MB / 2;

export function isMemoryShort(program: keyof typeof young): boolean {
  const limit = v8.getHeapStatistics().heap_size_limit - 3 * young[program] * MB;
  const used = v8
    .getHeapSpaceStatistics()
    .filter(({ space_name }) => !space_name.startsWith('new_'))
    .reduce((sum, { space_used_size }) => sum + space_used_size, 0);
  return used > share * limit;
}
