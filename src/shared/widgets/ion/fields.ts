import type { ValueListEntry } from '../../value-list.ts';
import type { Input } from '../base/input.ts';
import type { Common } from '../common.ts';
import type { Labelled } from './controls.ts';
import type { InItem } from './text.ts';

export interface IonInput extends Input, Labelled {
  /** Shows a button that empties the field while somebody is in it. */
  clear: boolean;
  /** Large keys for numbers: 0 never, 1 on phones and tablets, 2 everywhere. */
  numPad: 0 | 1 | 2;
}

/** Check boxes, radio buttons and toggles. */
export interface OnOff extends Common, InItem {
  checked: boolean;
  disabled: boolean;
  /** The name of a theme colour. */
  color: string;
}

/** One of the choices of a list with `radioGroup`. */
export interface IonRadio extends OnOff {
  /** What the list's value is while this one is on. */
  value: unknown;
}

/** A date, a time, or both, chosen by turning wheels. */
export interface IonDateTime extends Common, Labelled {
  value: Date | string | null;
  /** Tokens of the date library, as "DD/MM/YYYY HH:mm". */
  displayFormat: string;
  /** Tells the wheels and their order; as `displayFormat` when nothing is said. */
  pickerFormat: string;
  /** The earliest and latest choice. Without them it is a hundred years, the last of which is that of the value. */
  min: Date | string | null;
  max: Date | string | null;
  /** Minutes from one choice to the next. */
  step: number;
  placeholder: string;
  /** "Cancel" and "Done" when nothing is said. */
  cancelText: string;
  doneText: string;
  /** Shows a button that empties the field. */
  clear: boolean;
  disabled: boolean;
}

/** A text field that offers what fits the text. */
export interface IonAutoComplete extends Common, Labelled {
  /** That of the chosen option. */
  value: string | number | null;
  list: ValueListEntry[];
  /** The text that the field shows. */
  filter: string;
  selectedText: string;
  placeholder: string;
  disabled: boolean;
  clear: boolean;
  /** A text that fits no option may become the value. */
  acceptNewValues: boolean;
  /** Leaving the field takes the first of the offered options. */
  autoAccept: boolean;
  /** All options show as soon as somebody goes to the field. */
  openOnFocus: boolean;
  /** What is darkened while options show: nothing, the page behind them, or also that on the field's other side. */
  backdrop: 'none' | 'combo' | 'all';
}
