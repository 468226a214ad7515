import type { Common } from '../common.ts';

/** A shape that fills up as its value grows. It shows once it has a type, a path or a look. */
export interface ProgressBar extends Common {
  type: 'Line' | 'Circle' | 'SemiCircle' | 'Path';
  /** The value at which the shape is full; 1 when nothing is said. */
  maxValue: number;
  /** The shape moves there. */
  value: number;
  /** For the type "Path": the id of an image in the page, whose first path is the shape. */
  path: string;
  color: string;
  strokeWidth: number;
  trailColor: string;
  trailWidth: number;
  fill: string;
  /** ms. */
  duration: number;
  easing: 'linear' | 'easeOut' | 'easeIn' | 'easeInOut' | 'bounce';
  /** Shown with the shape; the value stands in place of the first "@". */
  textValue: string;
  textColor: string;
  /** The colours between which the shape changes on its way: "#" and hexadecimal digits. */
  fromColor: string;
  toColor: string;
}

export interface ProgressBarOperations {
  /** Shows the value without moving there. */
  set(value: number): void;
  stop(): void;
}

/** What the event "endAnimation" tells. */
export interface ProgressEnd {
  value: number;
  /** The movement was stopped on its way. */
  stopped: boolean;
}
