import type { RemElem } from '../../core/ui/rem-elem.ts';
import type { DataRow } from '../row.ts';

/** An element property, or an entry of its style, that shows a column. */
export interface ColumnBinding {
  /** The element of the screen's design; rows of a list have copies of it. */
  element: RemElem;
  prop: string;
  style?: boolean;
  /** The element lies in the map's row template, or is it. */
  template?: boolean;
  /** The element lies in the row template of the map in whose rows this one stands. */
  templateParent?: boolean;
  groupHeader?: boolean;
  groupFooter?: boolean;
}

/** What one update of a row or a group writes into one element. */
export interface ElementTarget {
  element: RemElem;
  prop: string;
  style?: boolean;
  /** The design element of the binding. */
  origElem: RemElem;
}

/** Copies by the id of what they were copied from. */
export type CloneMap = Record<string, unknown>;

/** A row's element while no row has it. */
export interface RowElementEntry {
  element: RemElem;
  map: CloneMap;
  /** Not inserted into the list yet. */
  append?: boolean;
  row?: DataRow;
  group?: unknown;
}

/** A widget that shows all rows at once. */
export interface OutputElement {
  element: RemElem;
  prop: string;
  /** The names of the columns that it gets; the empty name stands for a blank one. */
  dcarray: string[];
}
