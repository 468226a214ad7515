import type { ValueListEntry } from '../../value-list.ts';
import type { Common } from '../common.ts';

/** A field for one value. */
export interface Input extends Common {
  /** "textarea", "select", "static" for a text that nobody edits, or a type of the page's own input fields. */
  type: string;
  /** A text; once edited, a number field holds a number, or null while it is empty. */
  value: string | number | null;
  checked: boolean;
  placeholder: string;
  disabled: boolean;
  readOnly: boolean;
  maxLength: number;
  /** Lines of a text area. */
  rows: number;
  min: string | number;
  max: string | number;
  /** 0.01 leaves room for two decimals. Without one, a number field has those of its column, or none. */
  step: string | number;
  /** The choices of a select. */
  list: ValueListEntry[];
  /** Radio buttons with the same text exclude each other. */
  radioGroup: string;
  /** The key that brings the focus here, as "CTRL-S". */
  cmdKey: string;
  /** Phones may move the caret of this field as they like. */
  dontHoldCaret: boolean;
}
