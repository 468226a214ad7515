import type { Common } from '../common.ts';

/** A handle with which the user moves its parent, a row, to another place of the list. */
export interface ListSorter extends Common {
  /** "svg:" and a symbol's id, "cls:" and class names, "ion:" and an icon's name, or an image address. */
  src: string;
  /** false: there is no handle, the row itself is held and dragged. */
  showIcon: boolean;
}

/** What the event "onReorder" tells. */
export interface Reordering {
  /** The positions of the row in its list, counted without headers and the like. */
  newIndex: number;
  originalIndex: number;
  /** The element whose place the row has taken. */
  nextElementID: string;
  clid?: string;
}
