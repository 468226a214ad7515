import type { ValueListEntry } from '../../value-list.ts';
import type { Common, Style } from '../common.ts';

/** A field with a list of options below it. */
export interface Autocomplete extends Common {
  /** That of the chosen option. */
  value: string | number | null;
  list: ValueListEntry[];
  /** false: no text can be typed, the field opens the whole list. Otherwise the text narrows it down. */
  canFilter: boolean;
  /** What is typed and names no option becomes the value itself. */
  acceptNewValues: boolean;
  placeholder: string;
  readonly: boolean;
  disabled: boolean;
  /** The text by which the options are searched, " " for all of them; null closes the list. */
  filter: string | null;
  /** The look of the entries. */
  rowClass: string;
  rowStyle: Style;
  /** An icon behind the text. */
  rightImage: string;
}
