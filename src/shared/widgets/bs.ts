import type { BSCell, BSContainer, BSRow } from './bs/grid.ts';

/** The family of the grid kit. */
export interface BSWidgets {
  BSContainer: BSContainer;
  BSRow: BSRow;
  BSCell: BSCell;
}
