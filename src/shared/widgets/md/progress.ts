import type { MDCommon } from './common.ts';

export interface MDProgress extends MDCommon {
  /** 0 to 100. */
  progress: number;
  /** How much of the rest has come already, 0 to 100. */
  buffer: number;
  /** It moves without saying how far things are. */
  indeterminate: boolean;
}

export interface MDSpinner extends MDCommon {
  active: boolean;
  singleColor: boolean;
}

/** Shows short messages at the bottom of the page, one after the other. "onClick" is a press on the message's button. */
export interface MDSnackBar extends MDCommon {}

export interface SnackBarMessage {
  message: string;
  /** A message has a button when it has this and the screen listens to "onClick"; the event brings the text along. */
  actionText?: string;
  /** Milliseconds; 2750 when nothing is said. */
  timeout?: number;
}

export interface MDSnackBarOperations {
  show(message: SnackBarMessage): void;
}
