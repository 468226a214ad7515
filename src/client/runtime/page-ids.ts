/**
 * The ids that elements have in the page: usually their own. While a screen is designed a mark stands before it; the panel
 * that a tab shows always has one, since its own id belongs to what links to it. Some widgets encode theirs.
 */

const marks = { edited: 'dmo_', panel: 'o' } as const;

/** The id of an element's node while its screen is designed. */
export const editedId = (id: string): string => marks.edited + id;

/** The id of a panel's node in an app that runs. */
export const panelId = (id: string): string => marks.panel + id;

/** Stays the same while a screen is designed. */
export const encodedId = (id: string): string => btoa(id);

/** The element whose node has that id while its screen is designed. */
export const elementId = (pageId: string): string =>
  pageId.startsWith(marks.edited) ? pageId.slice(marks.edited.length) : pageId;

/** The elements that a node's id may mean: some widgets encode theirs. */
export function elementIds(pageId: string): string[] {
  try {
    return [elementId(pageId), atob(pageId)];
  } catch {
    return [elementId(pageId)];
  }
}
