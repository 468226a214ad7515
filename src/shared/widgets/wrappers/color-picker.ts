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
  /** Set it to any colour as a text; the user's comes as a record. */
  value: string | PickedColour;
}
