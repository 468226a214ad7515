import { Crowd, Paces } from '../../shared/counts.ts';
import { lineOf } from '../../shared/line.ts';
import type { Meter } from './body.ts';
import { HttpRefusal } from './visit.ts';

/** In seconds. */
const day = 86_400;

const tooMuch = new HttpRefusal(429, 'Too much comes from your address. Try again later.');

/** What one request brings. */
interface Load extends Meter {
  readonly line: string;
  readonly kind: LoadKind;
  bytes: number;
}

/** Whether a session has asked for it. What comes uninvited and stays counts for the day, unless the app itself counts it. */
export type LoadKind = 'invited' | 'uninvited' | 'counted by the app';

/** How much of the disk one network line may fill: with what is on its way, and in a day with what nobody has asked for. */
export class UploadRoom {
  readonly #coming: Crowd<Load>;
  readonly #uninvited: Paces;

  constructor(onTheWay: number, aDay: number) {
    this.#coming = new Crowd<Load>(onTheWay, {
      isNeeded: ({ kind }) => kind === 'invited',
      end: (load) => load.refuse(tooMuch),
      sizeOf: ({ bytes }) => bytes,
    });
    this.#uninvited = new Paces(aDay / day, day);
  }

  /** A request begins. */
  open(address: string, kind: LoadKind): Load {
    const count = (bytes: number): void => this.#add(load, bytes);
    const load: Load = { line: lineOf(address), kind, bytes: 0, count, refuse() {} };
    return load;
  }

  #add(load: Load, bytes: number): void {
    const { line, kind } = load;
    load.bytes += bytes;
    this.#coming.add(line, load);
    if (kind === 'uninvited' && !this.#uninvited.of(line).allows(bytes)) throw tooMuch;
  }

  /** The request is over. What doesn't stay is given back. */
  settle(load: Load, stays: boolean): void {
    const { line, kind, bytes } = load;
    this.#coming.delete(line, load);
    if (kind === 'uninvited' && !stays) this.#uninvited.of(line).allows(-bytes);
  }
}
