import { cleanMarkup } from '../../web/clean-markup.ts';
import { ac, rc } from './classes.ts';

/** What lies over the launcher's page: its popups, and the screen that asks for patience. */

const popups = ['popup-terms', 'popup-recovery', 'popup-signup-confirmation', 'popup-confirmlogout'];

/** The one change that is still to come for each of the two, so that a quick change of mind cancels it. */
const pending: Partial<Record<'popup' | 'wait', number>> = {};
function later(what: keyof typeof pending, ms: number, change: () => void): void {
  clearTimeout(pending[what]);
  pending[what] = window.setTimeout(change, ms);
}

const display = (id: string, value: string): void =>
  document.getElementById(id)?.style.setProperty('display', value);

export function openPopup(id: string): void {
  display('popup-screen', 'block');
  for (const popup of popups) display(popup, popup === id ? 'block' : 'none');
  later('popup', 100, () => ac('popup-screen', 'visible'));
}

export function closePopups(): void {
  rc('popup-screen', 'visible');
  later('popup', 600, () => display('popup-screen', ''));
}

/** Shows or hides the screen that asks for patience, with a text of markup. */
export function setWaitMode(isOn: boolean, message = ''): void {
  if (!isOn) {
    rc('loading-screen', 'visible');
    later('wait', 1000, () => rc('loading-screen', 'onscreen'));
    return;
  }
  clearTimeout(pending.wait);
  document.getElementById('loading-message')?.replaceChildren(cleanMarkup(message));
  ac('loading-screen', 'visible');
  ac('loading-screen', 'onscreen');
}
