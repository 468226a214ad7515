import type { Common } from '../common.ts';

/** What every widget of the material family takes. Its classes come from its own properties; `className` adds to them. */
export interface MDCommon extends Common {
  /** Circles that spread from where the widget is pressed. */
  ripple: boolean;
  /** How high it stands over the page: 2, 3, 4, 6, 8 or 16. */
  shadow: number;
  /** Colours by their names in the kit. */
  backColor: string;
  textColor: string;
  /** The screens on which it shows; all when nothing is said. */
  screenSize: 'large' | 'small' | 'every';
  /** By its name in the kit's icon font, at widgets that show one. */
  icon: string;
  /** At widgets that can take all the width. */
  fullWidth: boolean;
}
