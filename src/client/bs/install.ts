import { Client } from '../runtime/namespace.ts';
import { replacePopups } from './popups.ts';
// The widgets of the family, a line each.
import './button.ts';
import './carousel.ts';
import './dropdown.ts';
import './form.ts';
import './grid.ts';
import './group.ts';
import './helper.ts';
import './input/input.ts';
import './modal.ts';
import './nav.ts';
import './panel.ts';
import './small.ts';
import './text.ts';

/** Brings the family into the page; the frame is there by then. */
export function install(): void {
  replacePopups(Client.mainFrame);
}
