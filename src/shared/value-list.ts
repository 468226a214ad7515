/**
 * Fixed choices: members with names and values. Code reads a member by its name, screens show the entries. Stored codes
 * and the choices of widgets are lists of this kind.
 */

export interface ValueListEntry {
  /** What is shown. */
  n: string;
  v: string | number | null;
  /** Names of classes, or style declarations. */
  s?: string;
  /** A line below. */
  d?: string;
  /** An icon ("ion:" and its name, or a class name), or the address of an image. */
  src?: string;
}

export type Members = Readonly<Record<string, string | number | null | Readonly<Record<string, string>>>>;

/** A list of whatever members. Its own properties are the members. */
export interface AnyValueList {
  /** The entries in their order, made anew for each caller. */
  getValues(): ValueListEntry[];
  /** The entry with exactly that value. */
  decodeValue(value: unknown): ValueListEntry | undefined;
}

export type ValueList<M extends Members> = M & AnyValueList;

/** The values that a member of the list may have. */
export type ValueOf<L> = L extends AnyValueList
  ? Exclude<L[keyof Omit<L, keyof AnyValueList>], undefined>
  : never;

/** What an entry shows besides its member's name. */
export type Shown = string | Partial<Omit<ValueListEntry, 'v'>>;

const shownIn = new WeakMap<object, Readonly<Record<string, Shown | undefined>>>();

/** Without a prototype of its own, a list answers nothing for names that it lacks. */
const operations: AnyValueList & ThisType<Members> = Object.freeze(
  Object.assign(Object.create(null) as object, {
    getValues(this: Members): ValueListEntry[] {
      const shown = shownIn.get(this)!;
      return Object.entries(this).map(([name, value]) => {
        const more = shown[name];
        return { n: name, v: textOfMap(value), ...(typeof more === 'string' ? { n: more } : more) };
      });
    },
    decodeValue(this: Members & AnyValueList, value: unknown): ValueListEntry | undefined {
      return this.getValues().find(({ v }) => v === value);
    },
  }),
);

function textOfMap(value: Members[string]): ValueListEntry['v'] {
  if (typeof value !== 'object' || value === null) return value;
  return `{${Object.entries(value)
    .map(([name, text]) => `${name}:"${text}"`)
    .join()}}`;
}

export function valueList<const M extends Members>(
  members: M,
  shown: { readonly [N in keyof M]?: Shown } = {},
): ValueList<M> {
  const list = Object.assign(Object.create(operations) as ValueList<M>, members);
  shownIn.set(list, shown as Readonly<Record<string, Shown | undefined>>);
  return Object.freeze(list);
}

/** A list whose values are the names of its members. */
export function namesList<const N extends string>(
  names: readonly N[],
  shown: { readonly [K in N]?: Shown } = {},
): ValueList<{ readonly [K in N]: K }> {
  return valueList(Object.fromEntries(names.map((name) => [name, name])) as { [K in N]: K }, shown);
}
