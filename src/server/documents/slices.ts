import { breathe, type Waiting } from '../../shared/coroutine.ts';

/** Milliseconds for which rows are dealt with; then others come in between. */
const sliceTime = 10;

interface List {
  readonly rows: readonly any[];
  readonly each: (row: any) => void;
  readonly end: () => void;
}

/**
 * The lists inside something that is read or written: it may hold thousands of documents, and everybody would wait. Their rows come
 * a few at a time, when the rest is there.
 */
export class Slices {
  readonly #lists: List[] = [];
  readonly #ends: (() => void)[] = [];

  /** Does something with each row, and then what the end of the list brings about. A row may hold further lists. */
  add<R>(rows: readonly R[], each: (row: R) => void, end = (): void => {}): void {
    this.#lists.push({ rows, each, end });
  }
  /** Something to be done when all is there. */
  atLast(end: () => void): void {
    this.#ends.push(end);
  }
  get isEmpty(): boolean {
    return !this.#lists.length;
  }

  *finish(): Waiting<void> {
    let until = performance.now() + sliceTime;
    for (const { rows, each, end } of this.#lists) {
      for (const row of rows) {
        each(row);
        if (performance.now() < until) continue;
        yield* breathe();
        until = performance.now() + sliceTime;
      }
      end();
    }
    for (const end of this.#ends) end();
  }
}

/** Reads or writes something, and gives it when its lists are through. */
export function* inSlices<T>(work: (slices: Slices) => T): Generator<unknown, T, any> {
  const slices = new Slices();
  const result = work(slices);
  yield* slices.finish();
  return result;
}
