const beginnings = ':.#';

/** Writes a selector so that it means one id, class or tag, whatever characters stand in that. */
export const escapeSelector = (selector: string): string =>
  selector.replace(/[:.#!"$%&'()*+,/;<=>?@[\]^`{|}~]/g, (character, at: number) =>
    at === 0 && beginnings.includes(character) ? character : `\\${character}`,
  );

/**
 * Libraries look nodes up by ids, and those of a designed screen may hold anything. From then on a node's `querySelector`
 * reads each selector as a single name; searches that are more use `querySelectorAll`.
 */
export function readSelectorsAsNames(): void {
  const { prototype } = globalThis.Element;
  if ('__querySelector' in prototype) return;
  const search = Reflect.get(prototype, 'querySelector') as (this: ParentNode, selector: string) => unknown;
  Object.assign(prototype, {
    __querySelector: search,
    querySelector(this: globalThis.Element, selector: string) {
      return search.call(this, escapeSelector(selector));
    },
  });
}
