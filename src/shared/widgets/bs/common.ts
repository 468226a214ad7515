import type { Common } from '../common.ts';

/** What every widget of the grid family takes. Its classes come from its own properties; `className` adds to them. */
export interface BSCommon extends Omit<Common, 'tooltip'> {
  /** A text, or the kit's options by their names. */
  tooltip: string | Readonly<Record<string, unknown>>;
  popover: string | Readonly<Record<string, unknown>>;
}
