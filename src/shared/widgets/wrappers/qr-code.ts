import type { Common } from '../common.ts';

/** A QR code of a text. */
export interface QrCode extends Common {
  text: string;
  /** px. */
  width: number;
  height: number;
  /** A colour as style sheets write it. */
  colorDark: string;
  colorLight: string;
  /** How much of it may be unreadable: 1 low, 0 medium, 3 high, 2 highest. */
  correctLevel: number;
}
