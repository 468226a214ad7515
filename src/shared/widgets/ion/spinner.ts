import type { Common } from '../common.ts';

export interface IonSpinner extends Common {
  type: 'ios' | 'ios-small' | 'bubbles' | 'circles' | 'crescent' | 'dots';
  /** Milliseconds of one turn. */
  duration: number;
  paused: boolean;
  /** The name of a theme colour. */
  color: string;
  /** Where a list item puts it. */
  itemSide: string;
}
