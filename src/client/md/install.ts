import { ShellEmulator } from '../emulator/shell-emulator.ts';
import { Client } from '../runtime/namespace.ts';
import { family } from '../ui/family.ts';
import { popupPlaces } from './native-dialog.ts';
import { onDeviceNotificationMessage } from './notifications.ts';
import { replacePopups } from './popups.ts';

// The widgets of the family, a line each.
import './button.ts';
import './card.ts';
import './dialog.ts';
import './footer.ts';
import './input.ts';
import './layout.ts';
import './list.ts';
import './menu.ts';
import './plain.ts';
import './progress.ts';
import './slider.ts';
import './snackbar.ts';
import './tab.ts';
import './table.ts';
import './text.ts';
import './toggle.ts';

/** Brings the family into the page; the frame is there by then. */
export function install(): void {
  family.popupPlaces = popupPlaces;
  replacePopups(Client.mainFrame);
  Object.assign(ShellEmulator.prototype, { onDeviceNotificationMessage });
}
