import moment, { type Moment } from 'moment';
import type { IonDateTime as Properties } from '../../../shared/widgets/ion/fields.ts';
import type { PropertySet, WidgetDefinition } from '../../runtime/element/element.ts';
import { isMasked } from '../../runtime/element/masking.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { words } from '../../runtime/words.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { changeOf, eventOf } from '../../ui/report.ts';
import { Chooser, chooserProperties } from '../field/chooser.ts';
import { markRow } from '../field/label.ts';
import type { Overlay } from '../field/overlay.ts';
import { besideStates } from '../field/states.ts';
import { kept } from '../kept.ts';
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
  ...chooserProperties,
  className: besideStates('datetime-disabled', 'datetime-has-value', 'datetime-nolabel'),
};

/** A date, a time, or both. A press opens the wheels on which it is chosen. */
export class IonDateTime extends Chooser {
  declare value?: Moment | undefined;
  declare min?: Moment | undefined;
  declare max?: Moment | undefined;
  declare step: number;
  declare displayFormat?: string;
  declare pickerFormat?: string;
  declare cancelText?: string;
  declare doneText?: string;
  declare placeholder?: string;
  /** Open, or on its way out. */
  declare picker?: Overlay;

  override build(definition: WidgetDefinition): void {
    this.step = 1;
    this.buildChooser('datetime', definition);
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }

  showValue(): void {
    const { value, domObj, textObj, displayFormat, placeholder = '' } = this;
    const hasValue = value !== undefined;
    const text = value?.format(displayFormat);
    textObj.textContent = (isMasked(this, 'value') ? this.maskString(text ?? '') : text) ?? placeholder;
    textObj.classList.toggle('datetime-placeholder', !hasValue);
    domObj.classList.toggle('datetime-has-value', hasValue);
    markRow(this, 'input-has-value', hasValue);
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

  protected override empty(): void {
    this.setValue(undefined);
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
      cancelText: cancelText || words.cancel,
      doneText: doneText || words.done,
      done: (chosen) => this.setValue(chosen),
    });
  }
}
publish({ IonDateTime });
