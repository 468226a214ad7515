import type { Common } from '../common.ts';

/** How a container arranges its children. */
export type Layout = 'horizontal' | 'vertical' | 'absolute' | 'table';

/** The general box. */
export interface Container extends Common {
  /** The kind of page node; a "div" when nothing is said. Read once, when the element is made. */
  readonly tag: string;
  layout: Layout;
  /** Table layout: visible children in a row; 2 when nothing is said. */
  numCols: number;
  numRows: number;
  scrollTop: number;
  scrollLeft: number;
  /** Milliseconds that a scroll to a record takes. */
  scrollDuration: number;
  /** The current record of a list, which is kept in view. */
  position: number | null;
  /** The records of a virtual list box. */
  rowCount: number;
  /** A number that changes whenever further rows are announced; 0 when there are no more. */
  moreRows: number;
  /** The records in view, as another client of a shared session sees them. */
  firstRec: number;
  lastRec: number;
}
