import { Client, widgetClass } from '../runtime/namespace.ts';
import { View } from '../runtime/view.ts';
import { family } from '../ui/family.ts';
import { listenForBack } from './back/back-handlers.ts';
import { guardCaret } from './caret-guard.ts';
import { hapticFeedback } from './haptics.ts';
import { getIconClass } from './icons.ts';
import { startKeyboard } from './keyboard.ts';
import { replacePopups } from './popups/frame.ts';
import './helper.ts';

// The widgets of the family, a line each.
import './spinner.ts';

/** Brings the family into the page; the frame is there by then. */
export function install(): void {
  const { mainFrame: frame } = Client;
  family.iconClass = getIconClass;
  family.haptic = (type, style) => hapticFeedback({ type, ...(style && { style }) });
  if (widgetClass('IonModal')) View.dialogClass = 'IonModal';
  startKeyboard();
  guardCaret();
  replacePopups(frame);
  listenForBack(frame);
}
