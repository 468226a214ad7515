import type { AppClient } from '../host/app-frame.ts';

/**
 * Where an element of the app stands, in words that hold in its next session too: the ids are only numbers, given in the
 * order in which elements come.
 */
export interface Place {
  /** The names from the screen down to the element. */
  path: string;
  /** Its number among those of the same path, as rows of a list are. */
  nth: number;
}

interface Placed {
  id: string;
  name?: string;
  parent?: Placed;
  domObj?: HTMLElement;
}

const pathOf = ({ name = '', parent }: Placed): string => (parent ? `${pathOf(parent)}/${name}` : name);

/** All elements of that path, in the order in which they stand in the page. */
const elementsAt = ({ eleMap }: AppClient, path: string): Placed[] =>
  (Object.values(eleMap) as Placed[])
    .filter((element) => element.domObj && pathOf(element) === path)
    .sort((one, other) =>
      one.domObj!.compareDocumentPosition(other.domObj!) & Node.DOCUMENT_POSITION_PRECEDING ? 1 : -1,
    );

/** Nothing for what is no element, such as the phone's services. */
export function placeOf(client: AppClient, id: string): Place | undefined {
  const element = client.eleMap[id] as Placed | undefined;
  if (!element?.domObj) return undefined;
  const path = pathOf(element);
  return { path, nth: elementsAt(client, path).indexOf(element) };
}

export const elementAt = (client: AppClient, { path, nth }: Place): Placed | undefined =>
  elementsAt(client, path)[nth];
