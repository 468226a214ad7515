import { cleanMarkup } from '../../../web/clean-markup.ts';
import type { ActionSheetOptions } from '../../../shared/wire/popup-options.ts';
import { getIconClass } from '../icons.ts';
import { make } from '../../ui/make.ts';
import { Ion } from '../platform.ts';
import type { Opening } from './options.ts';
import { moveWithArrows } from './arrow-keys.ts';
import { afterPress, drawButton, entryOf, resultOf } from './buttons.ts';
import { Layer } from './layer.ts';

/** Offers buttons at the lower edge of the screen; `done` gets the chosen one, if any. */
export function createActionSheet(
  options: Opening<ActionSheetOptions> = {},
  done?: (button?: number | null) => void,
): void {
  const { cbId, title, buttons = [] } = options;
  const entries = buttons.map(entryOf);
  const close = (button?: number | null, event?: MouseEvent): void =>
    layer.close({ wait: afterPress(event), takes: 500, then: () => done?.(button) });
  const group = make('div', 'action-sheet-group');
  const cancelGroup = make('div', 'action-sheet-group');
  const layer = new Layer('ion-action-sheet', 'action-sheet-cmp', {
    cbId,
    dismiss: () => close(),
    pressOutside() {
      const place = entries.findIndex(({ cancel }) => cancel);
      if (place < 0) close();
      else close(resultOf(entries[place]!, place));
    },
  });
  if (title) {
    const heading = make('div', 'action-sheet-title', cleanMarkup(title));
    heading.id = 'action-sheet-title';
    layer.root.setAttribute('aria-labelledby', heading.id);
    group.append(heading);
  }
  entries.forEach((entry, place) => {
    const { cssClass, destructive, icon, cancel } = entry;
    const own = cssClass || 'action-sheet-button-default';
    const classes = `${destructive ? 'action-sheet-destructive ' : ''}action-sheet-button ${own}`;
    const button = drawButton(entry, place, classes, close);
    if (icon && Ion.platform === 'md') {
      button.firstElementChild!.prepend(make('ion-icon', `action-sheet-icon ${getIconClass(icon)}`));
    }
    (cancel ? cancelGroup : group).append(button);
  });
  const container = make('div', 'action-sheet-container', group);
  if (cancelGroup.hasChildNodes()) container.append(cancelGroup);
  moveWithArrows(container, 'button');
  layer.root.append(make('div', 'action-sheet-wrapper', container));
  layer.open();
}
