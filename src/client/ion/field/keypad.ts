import { Client } from '../../runtime/namespace.ts';
import { owned } from '../../runtime/element/owned.ts';
import { words } from '../../runtime/words.ts';
import { homeLineHeight, onChangeKeyboardVisibility } from '../keyboard.ts';
import { make } from '../../ui/make.ts';
import { Ion } from '../platform.ts';
import { registerClickListener } from '../press.ts';
import type { IonInput } from './input.ts';
import { padKeyOf, padKeys, pressKey } from './keypad-text.ts';
import { deviceType, openOverlay } from './overlay.ts';

/** Large keys for numbers, which take the place of a phone's keyboard. */
export interface Keypad {
  /** The field's own type. While the keys show it holds any text, such as "-" or "1.". */
  type: string;
  press(key: string): void;
  close(): void;
}

/** Holding "C" for this long empties the field. */
const longPress = 1000;

/** A phone that lies on its side has little room. */
function isCompact(): boolean {
  const { viewportParams, deviceOrientation } = Client.mainFrame.device;
  const orientation = viewportParams.orientation ?? deviceOrientation;
  return deviceType() === 'smartphone' && orientation === 'horizontal';
}

/** The field has them from now on until they are gone. */
export function openKeypad(field: IonInput): void {
  const input = field.domObj as HTMLInputElement;
  const { type } = input;
  const compact = isCompact();
  input.type = 'text';
  field.outerObj.classList.add('numpad-focused');
  // Before the keys take the focus: it tells which field must stay in view.
  const giveRoom = deviceType() === 'smartphone' ? takeRoom(field, compact ? 120 : 260) : undefined;
  const pad: Keypad = {
    type,
    press(key) {
      if (!overlay.isOpen()) return;
      if (key === '=') return pad.close();
      field.showTyped(pressKey(input.value, key, input));
      field.onFieldInput();
    },
    close() {
      if (!overlay.isOpen()) return;
      input.value = input.value.replace(/\.$/, ''); // or the page would drop the whole number
      input.type = type;
      field.markFilled(input.value !== '');
      input.readOnly = false; // pages check no field that is locked
      field.onFieldChange();
      field.lockKeyboard();
      field.outerObj.classList.remove('numpad-focused');
      giveRoom?.();
      overlay.close(true, () => field.forgetKeypad());
    },
  };
  field.pad = pad;
  const empty = (): void => {
    if (overlay.isOpen()) field.showTyped('');
  };
  const overlay = openOverlay(field, {
    kind: 'num',
    sheetClasses: compact ? 'compact' : '',
    content: [drawKeys(pad, empty)],
    dismiss: () => pad.close(),
  });
  overlay.root.addEventListener('keydown', (event) => typeKey(event, pad));
}

/** Lets the page make room at its lower edge until the result is called. */
function takeRoom(field: IonInput, keys: number): () => void {
  const height = keys + homeLineHeight();
  onChangeKeyboardVisibility(true, height);
  return owned(field, () => onChangeKeyboardVisibility(false, height));
}

/** What keys do whose text does not say it. */
const names: Record<string, 'delete' | 'more' | 'less' | 'minus' | 'done'> = {
  C: 'delete',
  '+': 'more',
  '-': 'less',
  '±': 'minus',
  '=': 'done',
};

function drawKeys(pad: Keypad, empty: () => void): HTMLElement {
  const look = Ion.platform === 'md' ? 'clear' : 'outline';
  const classes = `num-keyboard-button disable-hover button button-${look}-default button-${look}`;
  const buttons = padKeys.map((key, place) => {
    const button = make('button', classes, make('span', 'button-inner', key === '±' ? '-' : key));
    button.type = 'button';
    button.id = `key_${place}`;
    const name = names[key];
    if (name) button.ariaLabel = words[name];
    registerClickListener({ id: 'popup', myClick: () => pad.press(key) }, button);
    if (key === 'C') onLongPress(button, empty);
    return button;
  });
  return make('div', 'num-keyboard-body', ...buttons);
}

function onLongPress(button: HTMLElement, code: () => void): void {
  let timer: ReturnType<typeof setTimeout>;
  for (const type of ['mousedown', 'touchstart']) {
    const start = (): void => {
      clearTimeout(timer);
      timer = setTimeout(code, longPress);
    };
    button.addEventListener(type, start, { passive: true });
  }
  for (const type of ['mouseup', 'mouseleave', 'touchend', 'touchmove', 'touchcancel']) {
    button.addEventListener(type, () => clearTimeout(timer), { passive: true });
  }
}

/** A real keyboard types too. On a button, Enter and the blank press that. */
function typeKey(event: KeyboardEvent, pad: Keypad): void {
  const isOnButton = event.target instanceof HTMLButtonElement;
  const key = event.key === 'Enter' && !isOnButton ? '=' : padKeyOf(event.key);
  if (!key || event.ctrlKey || event.metaKey || event.altKey) return;
  event.preventDefault();
  pad.press(key);
}
