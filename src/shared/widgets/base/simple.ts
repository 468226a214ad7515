import type { Common } from '../common.ts';

export interface Button extends Common {
  /** The kind of page node; "button" when nothing is said. Read once, when the element is made. */
  readonly tag: string;
  disabled: boolean;
  /** The key that presses the button, as "CTRL-S". */
  cmdKey: string;
}

export interface Link extends Common {
  href: string;
  /** The window in which the address opens. */
  target: string;
}

/** A symbol of a file of symbols that the screen requires. */
export interface Svg extends Common {
  /** The symbol's id. */
  src: string;
}

export interface Meter extends Common {
  value: number;
  min: number;
  max: number;
  /** Below it, or above it, the value shows as unusual. */
  low: number;
  high: number;
  optimum: number;
}
