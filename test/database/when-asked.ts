import { vi } from 'vitest';
import type { Database } from '../../src/server/database/database.ts';

const steps = ['_beginTransaction', '_executeSQL', '_commitTransaction'] as const;

/** Does something while the database answers for the time with that number, from now on. Gives what ends that. */
export function whenAsked(db: Database, time: number, work: () => void): () => void {
  const spies = steps.map((step) => {
    const ask = db[step] as (...args: unknown[]) => Promise<never>;
    return vi.spyOn(db, step).mockImplementation(async (...args: unknown[]) => {
      await Promise.resolve(); // whoever does it has nothing to do with what is asked
      if (time-- === 0) work();
      return ask.apply(db, args);
    });
  });
  return () => spies.forEach((spy) => spy.mockRestore());
}
