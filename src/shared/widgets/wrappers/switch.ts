import type { Common } from '../common.ts';

/** How a switch looks: colours as style sheets write them. */
export interface SwitchOptions {
  /** The track when the switch is on. */
  color?: string;
  /** The track when it is off. */
  secondaryColor?: string;
  jackColor?: string;
  jackSecondaryColor?: string;
  size?: 'small' | 'default' | 'large';
  /** Of its movement, as a style declares durations, such as "0.4s". */
  speed?: string;
}

/** A checkbox that slides. */
export interface Switch extends Common {
  checked: boolean;
  disabled: boolean;
  /** Those that are not named stay as they were. */
  options: SwitchOptions;
}
