import { Client } from '../runtime/namespace.ts';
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
import './button.ts';
import './buttons.ts';
import './card.ts';
import './controls/range.ts';
import './controls/searchbar.ts';
import './controls/segment.ts';
import './controls/select.ts';
import './datetime/datetime.ts';
import './field/autocomplete.ts';
import './field/input.ts';
import './field/on-off.ts';
import './list/item.ts';
import './list/list.ts';
import './list/swipe.ts';
import './menu/menu.ts';
import './menu/split-pane.ts';
import './nav/nav-bar.ts';
import './nav/nav-controller.ts';
import './page/content.ts';
import './page/page.ts';
import './popups/modal.ts';
import './simple/grid.ts';
import './simple/icon.ts';
import './simple/text.ts';
import './simple/toolbar.ts';
import './spinner.ts';
import './tabs/tab.ts';
import './tabs/tabs.ts';

/** Brings the family into the page; the frame is there by then. */
export function install(): void {
  const { mainFrame: frame } = Client;
  family.iconClass = getIconClass;
  family.haptic = (type, style) => hapticFeedback({ type, ...(style && { style }) });
  View.dialogClass = 'IonModal';
  startKeyboard();
  guardCaret();
  replacePopups(frame);
  listenForBack(frame);
}
