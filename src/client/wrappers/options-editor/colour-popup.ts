import type { Parent } from '../../runtime/element/element.ts';
import { ColorPicker } from '../colour/color-picker.ts';
import { subscribe } from '../colour/topics.ts';
import { make, onClickBeside } from './editor.ts';

/** px between the swatch and the popup. */
const gap = 4;

/** Lets the designer pick a colour for a field; `done` runs when it is to stay. */
export function openColours(
  overlay: HTMLElement,
  swatch: HTMLElement,
  field: HTMLInputElement,
  otherwise: 'above' | 'top',
  done: () => void,
): void {
  const old = field.value;
  const show = (colour: string): void => {
    field.value = colour;
    swatch.style.backgroundColor = colour;
  };
  const layer = make('div', { id: 'widget-editor-colorpicker-overlay' });
  const popup = make('div', { id: 'widget-editor-colorpicker-popup' });
  const picker = new ColorPicker({ id: swatch.id, value: old, type: 'basic' }, {
    domObj: popup,
  } as unknown as Parent);
  picker.domObj.classList.add('widget-colorpicker');
  const end = subscribe(swatch.id, (colour) => show(picker.getColor('rgba', colour)!));
  const close = (): void => {
    end();
    layer.remove();
  };
  const cancel = (): void => {
    show(old);
    close();
  };
  const button = (id: string, text: string, code: () => void): HTMLElement => {
    const node = make('button', { id, type: 'button' }, text);
    node.addEventListener('click', code);
    return node;
  };
  const buttons = make(
    'div',
    { id: 'widget-editor-colorpicker-buttons' },
    button('confirm-button-colorpicker', 'Set color', () => {
      done();
      close();
    }),
    button('cancel-button-colorpicker', 'Cancel', cancel),
  );
  onClickBeside(layer, cancel);
  popup.append(buttons);
  layer.append(popup);
  overlay.append(layer);
  const { top, bottom } = swatch.getBoundingClientRect();
  const { offsetHeight: height } = popup;
  const fits = bottom + gap + height <= document.documentElement.clientHeight; // the page doesn't scroll now
  const above = otherwise === 'above' ? Math.max(top - height - gap, 0) : 0;
  popup.style.top = `${fits ? bottom + gap : above}px`;
}
