import type { Container } from '../base/container.ts';
import type { Input } from '../base/input.ts';
import type { BSCommon } from './common.ts';

/** Fields that are submitted together, by Enter or a button of the type "submit". */
export interface BSForm extends Omit<Container, keyof BSCommon>, BSCommon {
  /** All in one line. */
  inline: boolean;
  /** Labels stand beside their fields, whose columns say how much room is left for them. */
  horizontal: boolean;
}

/**
 * A field with its label, its state and a text that helps. A radio button tells its `value` when it goes on; `checked` follows
 * in its whole group.
 */
export interface BSInput extends Omit<Input, keyof BSCommon>, BSCommon {
  label: string;
  helpText: string;
  /** Label, field and help text form a block. */
  formGroup: boolean;
  /** "success", "warning" or "error". */
  state: string;
  /** An icon in the field shows the state. */
  feedback: boolean;
  /** A checkbox or radio button in line with others. */
  inline: boolean;
  /** "lg" or "sm". */
  height: string;
  /** Columns of twelve that the field takes, by the size of the screen. */
  xs: number;
  sm: number;
  md: number;
  lg: number;
  /** Dates and times ("date", "time" or "datetime" as `type`) are picked in a calendar or on a clock. */
  datePicker: boolean;
  /** The picker's own options by their names, or as JSON text. */
  pickerOptions: string | Readonly<Record<string, unknown>>;
}
