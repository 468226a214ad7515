import type { Common } from '../common.ts';

/** Two panels: the first child in the left one, all others in the right one. */
export interface SplitView extends Common {
  /** A CSS length; "300px" when nothing is said. */
  leftWidth: string;
  /** "auto" shows the left panel when the app is wider than high; "device" chooses by the kind of device. */
  leftVisibility: 'auto' | 'never' | 'always' | 'device';
  /** Told by the widget: the app is higher than wide. */
  readonly portrait: boolean;
}
