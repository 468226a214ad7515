/** Who is who in an old and a new schema. */

export interface Named {
  id?: string;
  name: string;
}

export interface Pair<T, W = T> {
  now: T;
  was: W | undefined;
}

/** Pairs each object with the one that it was: the one with its id, else the one with its name. None is taken twice. */
export function pairUp<T extends Named, W extends Named = T>(
  next: readonly T[] = [],
  previous: readonly W[] = [],
): { pairs: Pair<T, W>[]; gone: W[] } {
  const left = new Set(previous);
  const take = (fits: (was: W) => boolean): W | undefined => {
    for (const was of left) {
      if (!fits(was)) continue;
      left.delete(was);
      return was;
    }
    return undefined;
  };
  const sameId = next.map(({ id }) => (id === undefined ? undefined : take((was) => was.id === id)));
  const pairs = next.map((now, i) => ({ now, was: sameId[i] ?? take(({ name }) => name === now.name) }));
  return { pairs, gone: [...left] };
}

/**
 * Puts the changes into an order in which a name is free before somebody else takes it. Where objects exchange their
 * names, `aside` gives one of them another name first.
 */
export function inTurn<T extends Named, W extends Named>(
  pairs: readonly Pair<T, W>[],
  aside: (was: W) => W,
): Pair<T, W>[] {
  const waiting = [...pairs];
  const ordered: Pair<T, W>[] = [];
  const holderOf = (pair: Pair<T, W>): Pair<T, W> | undefined =>
    waiting.find((other) => other !== pair && isSameName(other.was, pair.now));
  while (waiting.length) {
    const free = waiting.findIndex((pair) => !holderOf(pair));
    if (free >= 0) ordered.push(...waiting.splice(free, 1));
    else {
      const holder = holderOf(waiting[0]!)!;
      waiting[waiting.indexOf(holder)] = { now: holder.now, was: aside(holder.was!) };
    }
  }
  return ordered;
}

/** A name that nobody has, for the length of an exchange. */
export const asideOf = <T extends { name: string }>(object: T): T => ({
  ...object,
  name: `${object.name}_aside`,
});

/** Databases take names in other letters for the same. */
const isSameName = (was: Named | undefined, now: Named): boolean =>
  was?.name.toLowerCase() === now.name.toLowerCase();

/** Takes the first object that fits off the list, and all behind it. */
export function cutFromFirst<T>(list: T[], fits: (item: T) => boolean): T[] {
  const first = list.findIndex(fits);
  return first < 0 ? [] : list.splice(first);
}
