/** Milliseconds in which half of what somebody has used is forgotten. */
const halfLife = 2000;

/**
 * How much somebody has used, in milliseconds, the latest of which count most. It grows by 1 when that doubles, and all forget at the
 * same pace: so time alone never changes who has used less.
 */
const levelOf = (used: number, now: number): number => now / halfLife + Math.log2(used);

/** What somebody has used lately of a thing that many share. Several may count together: then each is a part of a larger one. */
export class Share {
  /** What it is a part of. */
  within: Share | undefined;
  level = -Infinity;
  /** Up to so many milliseconds lately, they need not wait. */
  readonly little: number;

  constructor(little: number, within?: Share) {
    this.little = little;
    this.within = within;
  }

  used(now: number): number {
    return 2 ** (this.level - now / halfLife);
  }

  add(used: number, now: number): void {
    for (let one: Share | undefined = this; one; one = one.within)
      one.level = levelOf(one.used(now) + used, now);
  }

  hasUsedMuch(now: number): boolean {
    return this.used(now) > this.little;
  }
}

interface Place {
  readonly share: Share;
  /** The lowest comes first. */
  turn: number;
  /** Those of its parts that wait, the next one last. */
  readonly parts: Place[];
}

/** Those who wait. Whoever has used the least comes next; of those who have used little, whoever has waited longest. */
export class Turns<S extends Share> {
  readonly #places: Place[] = [];
  readonly #larger = new Map<Share, Place>();

  /** Somebody who does not wait yet. */
  add(share: S, now: number): void {
    const enter = (one: Share): Place => ({
      share: one,
      turn: Math.max(one.level, levelOf(one.little, now)),
      parts: [],
    });
    let place = enter(share);
    for (let one = share.within; one; one = one.within) {
      const known = this.#larger.get(one);
      if (known) return insert(known.parts, place);
      const larger = enter(one);
      larger.parts.push(place);
      this.#larger.set(one, larger);
      place = larger;
    }
    insert(this.#places, place);
  }

  get isEmpty(): boolean {
    return !this.#places.length;
  }

  /** Takes out whose turn it is. */
  next(): S | undefined {
    return this.#take(this.#places) as S | undefined;
  }

  #take(places: Place[]): Share | undefined {
    const place = firstOf(places);
    if (!place) return undefined;
    const next = place.parts.length ? this.#take(place.parts) : place.share;
    if (!place.parts.length) {
      places.pop();
      this.#larger.delete(place.share);
    }
    return next;
  }
}

/** Behind those with the same turn. */
function insert(places: Place[], place: Place): void {
  let [from, to] = [0, places.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    if (places[middle]!.turn > place.turn) from = middle + 1;
    else to = middle;
  }
  places.splice(from, 0, place);
}

function firstOf(places: Place[]): Place | undefined {
  for (;;) {
    const place = places.at(-1);
    if (!place || place.share.level <= place.turn) return place;
    places.pop(); // it was served since it came
    place.turn = place.share.level;
    insert(places, place);
  }
}
