/*
 * Builds the element for one text and its button, with classes for the platform set at that
 * moment. The chip does not leave the page by itself: a press only calls remove, and the caller
 * does the rest.
 */
import { make } from '../../ui/make.ts';
import { onPress } from '../on-press.ts';
import { Ion } from '../platform.ts';
import { words } from '../../runtime/words.ts';

/** A text with a button that takes it away. */
export function drawChip(text: string, place: number, remove: () => void): HTMLElement {
  const { platform } = Ion;
  const icon = make('ion-icon', `icon icon-${platform} ion-${platform}-close-circle`);
  icon.setAttribute('name', 'close-circle');
  const classes = `disable-hover button button-${platform} button-clear button-clear-${platform}`;
  const close = make('button', classes, make('span', 'button-inner', icon));
  close.type = 'button';
  close.id = String(place);
  // The text is part of the name, so that a screen reader can tell the buttons of several chips
  // apart.
  close.ariaLabel = `${words.remove} ${text}`;
  close.setAttribute('clear', '');
  close.setAttribute('ion-button', '');
  onPress(close, (event) => {
    event.preventDefault();
    remove();
  });
  return make('ion-chip', `chip chip-${platform}`, make('ion-label', `label label-${platform}`, text), close);
}
