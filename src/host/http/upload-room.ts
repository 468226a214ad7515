import { Paces } from '../../shared/counts.ts';
import { lineOf } from '../../shared/line.ts';
import { Refusal } from './visit.ts';

/** In seconds. */
const day = 86_400;

/** What one request brings. */
export interface Load {
  address: string;
  /** No session has asked for it, and it may stay all the same. */
  uninvited: boolean;
  bytes: number;
}

/** How much of the disk one network line may fill: with what is on its way, and in a day with what nobody has asked for. */
export class UploadRoom {
  readonly #onTheWay: number;
  readonly #coming = new Map<string, number>();
  readonly #uninvited: Paces;

  constructor(onTheWay: number, aDay: number) {
    this.#onTheWay = onTheWay;
    this.#uninvited = new Paces(aDay / day, day);
  }

  /** Counts bytes that come in; throws when they are too many. */
  add(load: Load, bytes: number): void {
    load.bytes += bytes;
    const line = lineOf(load.address);
    const coming = count(this.#coming, line, bytes);
    const isFull = load.uninvited && coming > this.#uninvited.of(line).left();
    if (isFull || coming > this.#onTheWay)
      throw new Refusal(429, 'Too much comes from your address. Try again later.');
  }

  /** The request is over. */
  settle({ address, uninvited, bytes }: Load, stays: boolean): void {
    const line = lineOf(address);
    count(this.#coming, line, -bytes);
    if (uninvited && stays) this.#uninvited.of(line).allows(bytes);
  }
}

function count(counts: Map<string, number>, line: string, bytes: number): number {
  const sum = (counts.get(line) ?? 0) + bytes;
  if (sum) counts.set(line, sum);
  else counts.delete(line);
  return sum;
}
