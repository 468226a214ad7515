/**
 * How the rows of a data map reach a widget that shows them as options or entries: all of them first, then one change after
 * another. A row is the list of the bound columns' values.
 */
export type RowDataUpdate = RowReset | RowChange | RowRemoval | RowAddition;

export type RowValues = unknown[];

export interface RowReset {
  columns: string[];
  data: RowValues[];
  events?: string[];
  schema?: Record<string, unknown>;
  /**
   * Who looks for what is typed: the data map, which also has to hear that a search has ended, or the field itself, since there are
   * no other rows. Without it a handler of the screen's own does, which hears of texts alone.
   */
  searchedBy?: 'map' | 'field';
}

export interface RowChange {
  pos: number;
  data: RowValues;
}

export interface RowRemoval {
  pos: number;
}

export interface RowAddition {
  data: RowValues;
}
