import type { Common } from '../common.ts';

/** A strip of short entries, such as letters beside a long list, of which the user picks one. */
export interface IndexScrollbar extends Common {
  /** The entry picked last, as text. */
  value: string | number;
  /** The entries, or a text of which each character is one. */
  list: string | readonly (string | number)[];
  /** Further entries: all numbers between the two, or all characters. */
  minValue: string | number;
  maxValue: string | number;
  /** Classes of every entry or, with a colon in it, style declarations. */
  listStyle: string;
  /** The same for the entry that is the value. */
  valueStyle: string;
}
