import type { PopupButton } from '../../../shared/wire/popup-options.ts';
import { isFromPointer } from '../../runtime/frame/touches.ts';
import { make } from '../../ui/make.ts';
import { Ion } from '../platform.ts';
import { registerClickListener } from '../press.ts';

/** The buttons of popups. */

/** Gets the number that the button stands for, and the click on it. */
export type Choose = (result: number | null, event: MouseEvent) => void;

/** The whole number at the beginning of the button's id, or its place when it has none. */
export function resultOf({ id }: PopupButton, place: number): number | null {
  const result = Number.parseInt(String(id || place), 10);
  return Number.isNaN(result) ? null : result;
}

export const entryOf = (button: string | PopupButton): PopupButton =>
  typeof button === 'object' ? button : { text: button };

export function drawButton(
  entry: PopupButton,
  place: number,
  className: string,
  choose: Choose,
): HTMLButtonElement {
  const button = make(
    'button',
    `disable-hover ${className}`,
    make('span', 'button-inner', String(entry.text ?? '')),
  );
  button.type = 'button';
  button.id = `b${entry.id || place}`;
  const myClick = (event: MouseEvent): void => choose(resultOf(entry, place), event);
  registerClickListener({ id: 'popup', myClick }, button);
  return button;
}

/** Leaves time to see how the press spreads over its button. */
export const afterPress = (event?: MouseEvent): number =>
  event && Ion.platform === 'md' && isFromPointer(event) ? 250 : 0;
