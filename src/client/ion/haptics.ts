import { Client } from '../runtime/namespace.ts';
import { Ion, type Platform } from './platform.ts';

/** Lets the phone be felt when something is touched. */

export interface Haptic {
  /** Nothing for a light tick, ">m" for a stronger one, "gestureSelection" while something is chosen. */
  type?: string;
  /** With "gestureSelection": "start", "changed" or "end". */
  style?: string;
}

/** What the phone's plugin is asked for. */
export function hapticOf(platform: Platform, { type = '', style }: Haptic): Haptic {
  const isIos = platform === 'ios';
  if (!type) return { type: isIos ? 'selection' : 'acoustic', style };
  if (type === '>m') return { type: isIos ? 'impact' : 'virtualkey', style: 'light' };
  if (type === 'gestureSelection' && style === 'changed' && !isIos) return { type: 'acoustic', style };
  return { type, style };
}

/** Does nothing unless the app's theme asks for it. */
export function hapticFeedback(options: Haptic = {}): void {
  const { theme, device } = Client.mainFrame;
  if (!theme?.['haptic']) return;
  device.processRequest({ obj: 'device-haptic', id: 'feedback', cnt: hapticOf(Ion.platform, options) });
}
