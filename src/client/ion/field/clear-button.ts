import { make } from '../../ui/make.ts';
import { onPress } from '../on-press.ts';
import { words } from '../../runtime/words.ts';

/** The button that empties a field; it shows when the screen wants it. */
export function drawClear(className: string, clear: (event: Event) => void): HTMLButtonElement {
  const classes = `text-input-clear-icon disable-hover button button-clear want-click ${className}`;
  const button = make('button', classes.trim());
  button.type = 'button';
  button.ariaLabel = words.clear;
  button.style.display = 'none';
  onPress(button, (event) => {
    event.preventDefault(); // the focus stays in the field
    clear(event);
  });
  return button;
}
