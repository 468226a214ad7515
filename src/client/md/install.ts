// The widgets of the family, a line each.
import './button.ts';
import './card.ts';

/** Brings the family into the page; the frame is there by then. */
export function install(): void {}
