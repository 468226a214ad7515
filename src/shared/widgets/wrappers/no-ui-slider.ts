import type { Waiting } from '../../coroutine.ts';
import type { Common } from '../common.ts';
import type { LibraryOptions } from './gmap.ts';

/** One value for one handle, a list for several; a number or a text, as the slider's format says. */
export type SliderValue = number | string | (number | string)[];

/** A slider with one or more handles. */
export interface NoUiSlider extends Common {
  /** Options of the slider library, as a record or its JSON text. Without `start` and `range` there is no slider. */
  options: LibraryOptions | string;
  value: SliderValue;
  disabled: boolean;
}

export interface NoUiSliderOperations {
  set(value: SliderValue): void;
  /** Nothing as long as there is no slider. */
  get(): Waiting<SliderValue | undefined>;
}
