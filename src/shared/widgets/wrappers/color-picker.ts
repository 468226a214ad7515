import type { Common } from '../common.ts';

export interface PickedColour {
  /** "#" and six digits. */
  hex: string;
  /** "rgb(…)", or "rgba(…)" when one sees through it. */
  rgba: string;
}

export interface ColorPicker extends Common {
  type: 'basic' | 'full';
  format: 'HSL' | 'HSV';
  /** Set it to any colour as a text: it comes back as a record, like the one that the user picks. */
  value: string | PickedColour;
  /** The value is a column's: it comes back only when the user picks a colour, or whoever looks at a row would change it. */
  overColumn: boolean;
}
