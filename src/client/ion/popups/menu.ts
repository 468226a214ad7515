import { cleanMarkup } from '../../../web/clean-markup.ts';
import type { MenuEntry, MenuOptions } from '../../../shared/wire/popup-options.ts';
import { Client } from '../../runtime/namespace.ts';
import type { Side } from '../../ui/geometry.ts';
import { addLook } from '../../ui/look.ts';
import { getIconClass } from '../icons.ts';
import { make } from '../../ui/make.ts';
import { Ion } from '../platform.ts';
import { registerClickListener } from '../press.ts';
import type { Opening } from './options.ts';
import { moveWithArrows } from './arrow-keys.ts';
import { Layer } from './layer.ts';
import { placePopover } from './popover.ts';

/** Offers entries in a box at an element; `done` gets the id of the chosen one, if any. */
export function createMenu(options: Opening<MenuOptions> = {}, done?: (id?: MenuEntry['id']) => void): void {
  const { cbId, refObj, position, offset, items = [] } = options;
  const close = (id?: MenuEntry['id']): void => {
    const wait = Ion.platform === 'md' ? 200 : 0; // the press is seen to spread
    layer.close({ wait, takes: 500, then: () => done?.(id) });
  };
  const layer = new Layer('ion-popover', 'popover-cmp show-page ion-menu', { cbId, dismiss: () => close() });
  const list = make('ion-list', '', ...items.map((item) => drawItem(item, close)));
  list.setAttribute('role', 'menu');
  moveWithArrows(list, '.item:enabled');
  const content = make('ion-content', '', make('scroll-content', '', list));
  content.setAttribute('no-bounce', '');
  content.classList.toggle('has-scrollbar', !Client.mainFrame.device.isMobile);
  const viewport = make('div', 'popover-viewport', make('ion-popover-inner', '', content));
  const box = make('div', 'popover-content', viewport);
  layer.root.append(make('div', 'popover-wrapper', box));
  layer.open(() => {
    const node = refObj ? (Client.eleMap[refObj]?.['domObj'] as HTMLElement | undefined) : undefined;
    const side = position as Side | undefined;
    placePopover(layer.root, box, node && { node, side, offset: offset as number | undefined });
  });
  list.querySelectorAll<HTMLElement>('.item:enabled')[0]?.focus({ preventScroll: true });
}

function drawItem(entry: MenuEntry, choose: (id: MenuEntry['id']) => void): HTMLElement {
  const { id, title = '', subtitle, icon, style, disabled } = entry;
  const label = make('ion-label', '', title);
  label.setAttribute('item-left', '');
  if (subtitle) {
    const line = make('p', '', cleanMarkup(subtitle));
    line.style.fontSize = '9pt';
    label.append(line);
  }
  const item = make('button', 'item', make('div', 'item-inner', make('div', 'input-wrapper', label)));
  item.type = 'button';
  item.disabled = Boolean(disabled);
  item.setAttribute('role', 'menuitem');
  item.setAttribute('detail-none', 'true');
  if (icon) {
    const image = make('ion-icon', getIconClass(icon));
    image.setAttribute('item-left', '');
    item.prepend(image);
  }
  if (style) addLook(item, style);
  if (!disabled) registerClickListener({ id: 'popup', myClick: () => choose(id) }, item);
  return item;
}
