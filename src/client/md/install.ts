// The widgets of the family, a line each.
import './button.ts';
import './card.ts';
import './input.ts';
import './layout.ts';
import './plain.ts';
import './slider.ts';
import './tab.ts';
import './table.ts';
import './text.ts';
import './toggle.ts';

/** Brings the family into the page; the frame is there by then. */
export function install(): void {}
