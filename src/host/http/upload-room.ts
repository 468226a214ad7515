import { lineOf } from '../../shared/network-line.ts';
import { Refusal } from './visit.ts';

/**
 * How much of the disk one network line may fill: with what is on its way, and with what has stayed today though no session
 * had asked for it.
 */
export class UploadRoom {
  readonly #most: number;
  readonly #onTheWay = new Map<string, number>();
  readonly #stayed = new Map<string, number>();
  #day = '';

  constructor(most: number) {
    this.#most = most;
  }

  /** Counts bytes that come in; throws when they are too many. */
  take(address: string, bytes: number): void {
    const line = lineOf(address);
    const today = new Date().toDateString();
    if (today !== this.#day) this.#stayed.clear();
    this.#day = today;
    add(this.#onTheWay, line, bytes);
    if (this.#onTheWay.get(line)! + (this.#stayed.get(line) ?? 0) > this.#most)
      throw new Refusal(429, 'Too many files from your address. Try again later.');
  }

  /** The request is over. */
  settle(address: string, bytes: number, stayed: boolean): void {
    const line = lineOf(address);
    add(this.#onTheWay, line, -bytes);
    if (stayed) add(this.#stayed, line, bytes);
  }
}

function add(counts: Map<string, number>, line: string, bytes: number): void {
  const sum = (counts.get(line) ?? 0) + bytes;
  if (sum) counts.set(line, sum);
  else counts.delete(line);
}
