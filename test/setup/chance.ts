import { test } from 'vitest';

/**
 * Tests in which chance decides what happens. All of a round follows from its seed, which a failure names with the steps:
 * `SEED=17 ROUNDS=1 npx vitest run …` plays it again. More rounds, from other seeds on, find what happens more rarely.
 */
const { SEED, ROUNDS } = process.env;

/** Numbers that look random and are the same in every run. */
export function numbers(seed: number): (below: number) => number {
  let state = seed * 2654435761;
  return (below) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return (state >>> 8) % below;
  };
}

export class Chance {
  readonly seed: number;
  /** A whole number of 0 or more. */
  readonly below: (count: number) => number;
  /** What has happened so far. */
  readonly steps: string[] = [];

  constructor(seed: number) {
    this.seed = seed;
    this.below = numbers(seed);
  }
  readonly pick = <T>(list: readonly T[]): T => list[this.below(list.length)]!;
  /** Does one of the things, each of which may happen at any time. */
  async step(things: Readonly<Record<string, () => unknown>>): Promise<void> {
    const name = this.pick(Object.keys(things));
    this.steps.push(name);
    await things[name]!();
  }
}

/** Plays so many rounds, each with another seed. */
export function byChance(what: string, rounds: number, play: (chance: Chance) => unknown): void {
  const [first, count] = [Number(SEED ?? 1), Number(ROUNDS ?? rounds)];
  const timeout = 120_000 + count * 10_000; // a busy machine is no reason to fail
  test(what, { timeout }, async () => {
    for (let seed = first; seed < first + count; seed++) {
      const chance = new Chance(seed);
      try {
        await play(chance);
      } catch (error) {
        const { message } = error as Error;
        (error as Error).message = `${message}\nSEED=${seed}, after: ${chance.steps.join(', ')}`;
        throw error;
      }
    }
  });
}
