import type { Element, PropertySet } from '../runtime/element/element.ts';

/**
 * How a widget takes `className` whose library sets classes on the same node, all with one prefix: they say how it stands, so
 * they stay.
 */
export const besideLibrary =
  (own: string, prefix: string) =>
  ({ domObj }: Element, names: string | undefined, set: PropertySet): void => {
    const kept = [...domObj.classList].filter((name) => name.startsWith(prefix));
    set['className'] = [own, ...kept, names].filter(Boolean).join(' ');
  };
