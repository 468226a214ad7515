import type { Input } from '../base/input.ts';
import type { MDCommon } from './common.ts';

export interface MDInput extends Input, MDCommon {
  label: string;
  /** The label rises above the text instead of giving way to it. */
  floatingLabel: boolean;
  /** An icon that opens the field when it is pressed, by its name. */
  expandIcon: string;
}

export interface MDToggle extends MDCommon {
  type: 'checkbox' | 'radio' | 'switch' | 'icon-toggle';
  /** An icon's name for an icon toggle. */
  label: string;
  /** Of the radio buttons with the same one, a single one is on. */
  group: string;
  checked: boolean;
  disabled: boolean;
}

export interface MDSlider extends Omit<Input, 'type'>, MDCommon {}
