/**
 * The timers of code that runs on Node and in a page alike. They are here, and not the host's own, because in a page
 * the server side has to look for changed elements whenever a timer has run its code.
 */

export interface Timer {
  /** Stops the timer; harmless when it has run or was stopped before. */
  stop(): void;
}

type Handle = unknown;

const host = globalThis as unknown as Record<
  'setTimeout' | 'setInterval',
  (run: () => void, ms: number) => Handle
> &
  Record<'clearTimeout' | 'clearInterval', (handle: Handle) => void>;

/** What runs before the code of every timer. */
export const watched = { beforeTimer(): void {} };

/** The longest wait that hosts know; they take a longer one, such as a month, for none at all. */
const longest = 2 ** 31 - 1;

/** Runs the code once, after so many milliseconds. */
export function after(ms: number, code: () => void): Timer {
  const handle = host.setTimeout(
    () => {
      watched.beforeTimer();
      code();
    },
    Math.min(ms, longest),
  );
  return { stop: () => host.clearTimeout(handle) };
}

/**
 * Runs the code again and again, so many milliseconds apart; without an interval never.
 *
 * @param holdsProcess without it, a process that has nothing else to do ends
 */
export function every(ms: number, code: () => void, holdsProcess = true): Timer {
  if (!(ms > 0)) return { stop() {} }; // hosts would run it a thousand times a second
  const handle = host.setInterval(
    () => {
      watched.beforeTimer();
      code();
    },
    Math.min(ms, longest),
  );
  if (!holdsProcess) (handle as { unref?(): void }).unref?.(); // pages just end
  return { stop: () => host.clearInterval(handle) };
}
