import type { ValueListEntry } from '../../value-list.ts';
import type { Container } from '../base/container.ts';
import type { Common } from '../common.ts';

/** A row of buttons, one of which is on. */
export interface IonSegment extends Container {
  /** The value of the button that is on. */
  value: unknown;
  /** The name of a theme colour. */
  color: string;
}

export interface IonSegmentButton extends Common {
  value: unknown;
  label: string;
  /** Shown while there is no label. */
  icon: string;
  disabled: boolean;
  /** The key that presses the button, as "CTRL-S". */
  cmdKey: string;
}

/** What the fields of the family have in common. */
export interface Labelled {
  label: string;
  labelPosition: 'fixed' | 'stacked' | 'floating' | 'hidden' | '';
  /** The theme colour of the label. */
  color: string;
}

/** A choice between options that open in a box. */
export interface IonSelect extends Common, Labelled {
  /** Once the user has chosen it is a text; several values are joined by ",". */
  value: string | number | null;
  /** Told by the widget: the names of the chosen options, joined by ", ". */
  selectedText: string;
  list: ValueListEntry[];
  multiple: boolean;
  placeHolder: string;
  /** Shows each chosen option with a button that takes it away. */
  useChips: boolean;
  /** Shows a button that empties the field. */
  clear: boolean;
  disabled: boolean;
  /** The heads of the box, as markup; without a title it bears the label. */
  title: string;
  subtitle: string;
  /** The box has a search bar. A text stands in it while it is empty. */
  canFilter: boolean | string;
  /** CSS lengths of the box and of its options. */
  maxWidth: string;
  maxHeight: string;
  cancelText: string;
  okText: string;
}

/** What two knobs choose. */
export interface RangeBounds {
  lower: number;
  upper: number;
}

/** A slider. */
export interface IonRange extends Common {
  value: number | RangeBounds | null;
  /** From 1 to 100 in steps of 1 when nothing is said; a step is at least 1. */
  min: number;
  max: number;
  step: number;
  /** Draws a mark for each step. */
  snap: boolean;
  /** Shows the value above the knob that moves. */
  pin: boolean;
  dualKnobs: boolean;
  disabled: boolean;
  /** The name of a theme colour. */
  color: string;
  leftLabel: string;
  rightLabel: string;
  leftIcon: string;
  rightIcon: string;
}

/** A field for a text to look for. The screen gives it to a list: `this.books.search(this.find.value)`. */
export interface IonSearchbar extends Common {
  value: string;
  /** "Search" when nothing is said. */
  placeholder: string;
  disabled: boolean;
  showCancel: boolean;
  /** "Cancel" when nothing is said. Only the "ios" look shows it. */
  cancelText: string;
  /** Going to the field empties it. */
  clearOnFocus: boolean;
  /** While the field has the focus, nothing else takes clicks. */
  preventClick: boolean;
  /** The name of a theme colour. */
  color: string;
}
