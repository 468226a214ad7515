/**
 * What has set off the work that runs, such as a member's press of a button. It stays known after every wait and in the next
 * turn; a plain callback, as of a timer or a promise, has lost it.
 */
export interface Trigger {
  /** As the log names it. */
  readonly about: object;
  /** A waiting method has begun, or one has ended. */
  begins(): void;
  ends(): void;
}

let trigger: Trigger | undefined;

export const currentTrigger = (): Trigger | undefined => trigger;

/** By error, what had set off the work that it has ended. */
const triggers = new WeakMap<object, Trigger>();

export const triggerOf = (error: unknown): Trigger | undefined => triggers.get(Object(error) as object);

/** Runs something that was set off by this, or by nothing that is known. */
export function setOff<T>(by: Trigger | undefined, work: () => T): T {
  const outer = trigger;
  trigger = by;
  try {
    return work();
  } catch (error) {
    if (by && typeof error === 'object' && error && !triggers.has(error)) triggers.set(error, by);
    throw error;
  } finally {
    trigger = outer;
  }
}
