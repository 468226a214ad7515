import { cleanMarkup } from '../../../web/clean-markup.ts';
import type { AlertOptions } from '../../../shared/wire/popup-options.ts';
import { Client } from '../../runtime/namespace.ts';
import { focusIn } from '../../ui/hold-focus.ts';
import { make } from '../../ui/make.ts';
import { createAlertSearchbar } from './alert-filter.ts';
import { drawInputs, type AlertInputs, type AlertValues } from './alert-inputs.ts';
import { afterPress, drawButton, entryOf, resultOf } from './buttons.ts';
import { Layer } from './layer.ts';
import type { Opening } from './options.ts';

/** Gets the chosen button, or null when the box was closed otherwise, and the values when there are inputs. */
export type AlertDone = (button: number | null, values?: AlertValues) => void;

/** Milliseconds until a field or button gets the focus: the box has to stand still. */
const focusAfter = 500;

/** Asks the user something in a box above the page. */
export function createAlert(options: Opening<AlertOptions> = {}, done?: AlertDone): void {
  const { cbId, style = '', maxWidth, buttons = [], inputs = [] } = options;
  const close = (button: number | null, event?: MouseEvent): void => {
    const values = inputs.length ? drawn.values() : undefined;
    layer.close({ wait: afterPress(event), takes: 250, then: () => done?.(button, values) });
  };
  const dismiss = (): void => close(null);
  const layer = new Layer('ion-alert', `alert-cmp ${style}`, { cbId, role: 'alertdialog', dismiss });
  const group = make('div', `alert-button-group${buttons.length > 2 ? ' vertical' : ''}`);
  const entries = buttons.map(entryOf);
  const drawn = drawInputs(inputs, () => {
    const last = entries.length - 1;
    if (last >= 0) close(resultOf(entries[last]!, last));
  });
  let focused: HTMLElement | undefined;
  entries.forEach((entry, place) => {
    const { cssClass, destructive, focus } = entry;
    const look = cssClass || `alert-button-default${destructive ? ' alert-button-destructive' : ''}`;
    const button = drawButton(entry, place, `alert-button ${look}`, close);
    if (focus) focused = button;
    group.append(button);
  });
  const wrapper = make('div', 'alert-wrapper', ...drawTexts(layer.root, options));
  if (maxWidth) wrapper.style.maxWidth = maxWidth;
  const search = options.canFilter ? createAlertSearchbar(options.canFilter) : undefined;
  if (search) wrapper.append(make('ion-toolbar', 'toolbar', make('div', 'toolbar-content', search)));
  for (const inputGroup of drawn.groups) {
    if (options.maxHeight) inputGroup.style.maxHeight = options.maxHeight;
    wrapper.append(inputGroup);
  }
  if (buttons.length) wrapper.append(group);
  layer.root.append(wrapper);
  layer.open();
  showChecked(drawn);

  const isDesktop = Client.mainFrame.device.type === 'desktop';
  const filter = isDesktop ? search?.querySelector('input') : undefined;
  const first = drawn.focused ?? focused ?? filter ?? (group.lastElementChild as HTMLElement | null);
  setTimeout(() => {
    const { activeElement: active } = document;
    const isElsewhere = active !== layer.root && layer.root.contains(active); // the user was quicker
    if (!layer.leaving && !isElsewhere && first) focusIn(layer.root, first);
  }, focusAfter);
}

let count = 0;

/** The head and the message, by which the box is known to screen readers. */
function drawTexts(root: HTMLElement, { title, subtitle, message }: Opening<AlertOptions>): HTMLElement[] {
  const id = `alert-${++count}`;
  const parts: HTMLElement[] = [];
  if (title || subtitle) {
    const head = make('div', 'alert-head');
    head.id = `${id}-head`;
    if (title) head.append(make('h2', 'alert-title', cleanMarkup(title)));
    if (subtitle) head.append(make('h3', 'alert-sub-title', cleanMarkup(subtitle)));
    root.setAttribute('aria-labelledby', head.id);
    parts.push(head);
  }
  if (message) {
    const text = make('div', 'alert-message', cleanMarkup(message));
    text.id = `${id}-message`;
    root.setAttribute('aria-describedby', text.id);
    parts.push(text);
  }
  return parts;
}

/** Scrolls the options until the first that is on shows at the bottom. */
function showChecked({ checked }: AlertInputs): void {
  const group = checked?.parentElement;
  if (group) group.scrollTop = checked!.offsetTop + checked!.offsetHeight - group.clientHeight;
}
