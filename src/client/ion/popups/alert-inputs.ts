import type { AlertInput } from '../../../shared/wire/popup-options.ts';
import { pressCounts } from '../../runtime/frame/touches.ts';
import { hapticFeedback } from '../haptics.ts';
import { make } from '../../ui/make.ts';
import { Ion } from '../platform.ts';
import { registerClickListener } from '../press.ts';
import { moveWithArrows } from './arrow-keys.ts';

/** The fields and options of an alert box. */

/** What has been entered, by the inputs' ids; the chosen one of several radio options stands under "value". */
export type AlertValues = Record<string, string | boolean | undefined>;

export interface AlertInputs {
  /** One for each kind, in the order in which the kinds first come. */
  groups: HTMLElement[];
  /** The field that is to have the focus. */
  focused?: HTMLElement;
  /** The first option that is on. */
  checked?: HTMLElement;
  values(): AlertValues;
}

type OptionType = 'radio' | 'checkbox';

const isOn = (option: HTMLElement): boolean => option.getAttribute('aria-checked') === 'true';
const turn = (option: HTMLElement, on: boolean): void => option.setAttribute('aria-checked', String(on));

/** @param confirm what Enter in a field and a double press on a radio option do */
export function drawInputs(inputs: AlertInput[], confirm: () => void): AlertInputs {
  const groups = new Map<string, HTMLElement>();
  const readers: (() => AlertValues)[] = [];
  const drawn: AlertInputs = {
    groups: [],
    values: () => Object.assign({}, ...readers.map((read) => read())) as AlertValues,
  };
  const groupOf = (kind: 'input' | OptionType): HTMLElement => {
    let group = groups.get(kind);
    if (!group) {
      group = make('div', `alert-${kind}-group`);
      if (kind === 'radio') group.setAttribute('role', 'radiogroup');
      if (kind !== 'input') moveWithArrows(group, '.alert-tappable');
      groups.set(kind, group);
      drawn.groups.push(group);
    }
    return group;
  };
  for (const input of inputs) {
    const { id = '', type } = input;
    if (type === 'radio' || type === 'checkbox') {
      const group = groupOf(type);
      const option = drawOption(input, type);
      registerClickListener({ id: 'popup', myClick: () => press(option, type) }, option);
      if (type === 'radio') {
        option.addEventListener('dblclick', (event) => {
          if (pressCounts(event)) confirm();
        });
      }
      if (input.checked) drawn.checked ??= option;
      group.append(option);
      readers.push(() => {
        if (type === 'checkbox') return { [id]: isOn(option) };
        return isOn(option) ? { value: id } : {};
      });
    } else {
      const field = drawField(input, confirm);
      if (input.focus) drawn.focused = field;
      groupOf('input').append(wrapField(input, field));
      readers.push(() => ({ [id]: field.value }));
    }
  }
  return drawn;
}

function drawOption({ id = '', label = '', checked }: AlertInput, type: OptionType): HTMLElement {
  const icon = make('div', `alert-${type}-icon`, make('div', `alert-${type}-inner`));
  const inner = make('span', 'button-inner', icon, make('div', `alert-${type}-label`, label));
  const classes = `alert-${type} alert-${type}-button alert-${type}-button-default`;
  const option = make('button', `alert-tappable disable-hover ${classes}`, inner);
  option.type = 'button';
  option.id = id;
  option.setAttribute('role', type);
  option.setAttribute('label', label); // what the search bar looks at
  turn(option, Boolean(checked));
  return option;
}

/** A radio option goes on and turns the others off, a checkbox changes. */
function press(option: HTMLElement, type: OptionType): void {
  const on = type === 'radio' || !isOn(option);
  if (type === 'radio') for (const other of option.parentElement!.children) turn(other as HTMLElement, false);
  turn(option, on);
  hapticFeedback();
}

type Field = HTMLInputElement | HTMLTextAreaElement;

function drawField({ id = '', type, label, value, placeholder = '', rows }: AlertInput, confirm: () => void) {
  const isArea = type === 'textarea';
  const field: Field = make(isArea ? 'textarea' : 'input', 'alert-input');
  if (field instanceof HTMLInputElement) field.type = type || 'text';
  else if (rows) field.rows = rows;
  field.id = id;
  field.placeholder = placeholder;
  field.value = value ?? '';
  if (label) field.setAttribute('aria-label', label);
  if (!isArea) onEnter(field, confirm);
  return field;
}

/** Enter counts when it goes down and up in the field: not when it has opened the box or chosen a suggestion. */
function onEnter(field: Field, code: () => void): void {
  let down = false;
  field.addEventListener('keydown', (event: Event) => {
    const { key, repeat, isComposing } = event as KeyboardEvent;
    down = key === 'Enter' && !isComposing && (down || !repeat);
  });
  field.addEventListener('keyup', (event: Event) => {
    if (down && (event as KeyboardEvent).key === 'Enter') code();
    down = false;
  });
}

function wrapField({ label, class: own = '' }: AlertInput, field: Field): HTMLElement {
  const wrapper = make('div', `alert-input-wrapper ${label ? 'label ' : ''}${own}`.trim());
  if (label) {
    const text = make('ion-label', `label-${Ion.platform}`, label);
    text.setAttribute('fixed', '');
    text.addEventListener('click', () => field.focus());
    wrapper.append(text);
  }
  wrapper.append(field);
  return wrapper;
}
