import moment, { type Moment } from 'moment';
import type { IonDateTime as Properties } from '../../../shared/widgets/ion/fields.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../../runtime/element/element.ts';
import { isMasked } from '../../runtime/element/masking.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { takeEvent } from '../../ui/events.ts';
import { changeOf, eventOf } from '../../ui/report.ts';
import { drawClear } from '../field/clear-button.ts';
import { showError } from '../field/error-line.ts';
import {
  followVisibility,
  nameControl,
  rowClasses,
  setLabel,
  setLabelColor,
  setLabelPosition,
} from '../field/label.ts';
import type { Overlay } from '../field/overlay.ts';
import { besideStates } from '../field/states.ts';
import { isWidget } from '../is-widget.ts';
import { kept } from '../kept.ts';
import { make } from '../make.ts';
import { registerClickListener } from '../press.ts';
import { openPicker } from './picker.ts';

/** A date, as such or as ISO text; other texts would be guesses. */
function readDate(given: Date | string | null | undefined): Moment | undefined {
  if (!given) return undefined;
  const date = typeof given === 'string' ? moment(given, moment.ISO_8601) : moment(given);
  return date.isValid() ? date : undefined;
}

const properties: PropertyTable<IonDateTime, Properties> = {
  ds(field, ds, set) {
    field.ds = ds; // before the value shows
    set['ds'] = ds;
  },
  displayFormat(field, format) {
    field.displayFormat = format;
    field.showValue();
  },
  ...kept('pickerFormat', 'cancelText', 'doneText'),
  step(field, step) {
    field.step = Math.max(Math.trunc(Number(step)) || 1, 1);
  },
  value(field, value) {
    field.value = readDate(value);
    field.showValue();
  },
  min(field, min) {
    field.min = readDate(min);
  },
  max(field, max) {
    field.max = readDate(max);
  },
  placeholder(field, text) {
    field.placeholder = text;
    field.showValue();
  },
  disabled(field, disabled, set) {
    field.domObj.classList.toggle('datetime-disabled', Boolean(disabled));
    field.coverObj.disabled = Boolean(disabled);
    rowClasses(field)?.toggle('item-datetime-disabled', Boolean(disabled));
    set['disabled'] = disabled;
  },
  label(field, text) {
    if (!field.labelObj) field.domObj.classList.remove('datetime-nolabel');
    setLabel(field, text);
  },
  labelPosition(field, position) {
    setLabelPosition(field, position);
    field.domObj.classList.toggle('datetime-nolabel', position === 'hidden');
  },
  color: setLabelColor,
  clear({ clearObj }, shown) {
    clearObj.style.display = shown ? '' : 'none';
  },
  className: besideStates('datetime-disabled', 'datetime-has-value', 'datetime-nolabel'),
};

/** A date, a time, or both. A press opens the wheels on which it is chosen. */
export class IonDateTime extends Element {
  declare value?: Moment | undefined;
  declare min?: Moment | undefined;
  declare max?: Moment | undefined;
  declare step: number;
  declare displayFormat?: string;
  declare pickerFormat?: string;
  declare cancelText?: string;
  declare doneText?: string;
  declare placeholder?: string;
  declare labelPosition?: string | undefined;
  declare color?: string | undefined;
  declare sendOnChange?: boolean;
  declare textObj: HTMLElement;
  declare coverObj: HTMLButtonElement;
  declare clearObj: HTMLElement;
  declare errorObj?: HTMLElement;
  /** Open, or on its way out. */
  declare picker?: Overlay;

  override build(definition: WidgetDefinition): void {
    this.step = 1;
    this.textObj = make('div', 'datetime-text');
    this.textObj.id = `${this.id}-text`;
    this.coverObj = make('button', 'item-cover disable-hover item-cover-default');
    this.coverObj.type = 'button';
    this.coverObj.ariaHasPopup = 'dialog';
    registerClickListener(this, this.coverObj);
    this.clearObj = drawClear('datetime-clear-icon', () => this.setValue(undefined));
    this.domObj = make('ion-datetime', '', this.textObj, this.coverObj, this.clearObj);
    this.attachEvents(definition.events);
    this.parent.appendChildObject(this, this.domObj);
    this.updateElement(definition); // a label goes before the field, so that has its place by now
    nameControl(this, this.coverObj, this.textObj);
    const { parent } = this;
    if (!isWidget(parent, 'IonItem')) return;
    const hasLabel = this.labelObj ?? parent.elements?.some((child) => isWidget(child, 'IonLabel'));
    if (!hasLabel) this.domObj.classList.add('datetime-nolabel');
    rowClasses(this)?.add('item-datetime');
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }
  override attachEvents(names?: string[]): void {
    this.sendOnChange = takeEvent(names, 'onChange');
    super.attachEvents(names);
  }
  override setError(message?: string, fromServer?: boolean): void {
    super.setError(message, fromServer);
    showError(this, 'datetime-error-message', this.coverObj, message);
  }
  override visibilityChanged(visible: boolean): void {
    followVisibility(this);
    super.visibilityChanged(visible);
  }

  showValue(): void {
    const { value, domObj, textObj, displayFormat, placeholder = '' } = this;
    const hasValue = value !== undefined;
    const text = value?.format(displayFormat);
    textObj.textContent = (isMasked(this, 'value') ? this.maskString(text ?? '') : text) ?? placeholder;
    textObj.classList.toggle('datetime-placeholder', !hasValue);
    domObj.classList.toggle('datetime-has-value', hasValue);
    rowClasses(this)?.toggle('input-has-value', hasValue);
  }

  private isLocked(): boolean {
    const { disabled } = this.domObj as HTMLElement & { disabled?: boolean };
    return Boolean(disabled) || Client.clientRole === 'ro' || Client.mainFrame.isEditing();
  }

  /** The user has chosen another value, or none. */
  setValue(value: Moment | undefined): void {
    if (this.isLocked()) return;
    this.value = value;
    this.showValue();
    const text = value?.format() ?? '';
    const events = [changeOf(this, 'value', text)];
    if (this.sendOnChange) events.push(eventOf(this, 'onChange', text));
    Client.mainFrame.sendEvents(events);
  }

  myClick(): void {
    if (this.isLocked() || this.picker?.isOpen()) return;
    const { value, min, max, step, displayFormat, pickerFormat, cancelText, doneText } = this;
    this.picker = openPicker(this, {
      value,
      min,
      max,
      step,
      format: pickerFormat || displayFormat,
      cancelText: cancelText || 'Cancel',
      doneText: doneText || 'Done',
      done: (chosen) => this.setValue(chosen),
    });
  }
}
publish({ IonDateTime });
