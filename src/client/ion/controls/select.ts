import type { IonSelect as Properties } from '../../../shared/widgets/ion/controls.ts';
import type { ValueListEntry } from '../../../shared/value-list.ts';
import type { RowDataUpdate } from '../../../shared/wire/row-data.ts';
import { encodeMarkup } from '../../../shared/markup.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../../runtime/element/element.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { takeEvent } from '../../ui/events.ts';
import { report } from '../../ui/report.ts';
import { applyRows } from '../../ui/rows.ts';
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
import { besideStates } from '../field/states.ts';
import { isWidget } from '../is-widget.ts';
import { kept } from '../kept.ts';
import { make } from '../make.ts';
import type { AlertValues } from '../popups/alert-inputs.ts';
import { createAlert } from '../popups/alert.ts';
import { registerClickListener } from '../press.ts';
import { drawChip } from './chip.ts';
import { chipsOf, chosenOf, entriesOf, textOf, without, type Option } from './select-value.ts';

const shown = (name: 'placeHolder' | 'selectedText' | 'useChips') => ({
  [name](select: IonSelect, value: unknown) {
    Object.assign(select, { [name]: value });
    select.showValue();
  },
});

const properties: PropertyTable<IonSelect, Properties & { data: RowDataUpdate }> = {
  ...kept('cancelText', 'okText'),
  disabled(select, disabled, set) {
    select.domObj.classList.toggle('select-disabled', Boolean(disabled));
    select.coverObj.disabled = Boolean(disabled);
    rowClasses(select)?.toggle('item-select-disabled', Boolean(disabled));
    set['disabled'] = disabled;
  },
  ...shown('placeHolder'),
  ...kept('multiple'),
  ...shown('selectedText'),
  ...kept('title', 'subtitle', 'canFilter'),
  value(select, value) {
    select.setValue(value);
  },
  clear({ clearObj }, isShown) {
    clearObj.style.display = isShown ? '' : 'none';
  },
  ...kept('maxWidth', 'maxHeight'),
  ...shown('useChips'),
  list(select, given) {
    const list = (typeof given === 'string' ? JSON.parse(given || '[]') : (given ?? [])) as ValueListEntry[];
    select.options = list.map(({ n, v }) => ({ text: n, value: v }));
    select.setValue(select.value);
  },
  data(select, update) {
    const rows = select.options.map(({ value, text }) => [value, text]);
    select.options = applyRows(rows, update).map(([value, text]) => ({ value, text: String(text ?? '') }));
    const isNew = !('pos' in update) && !select.selectedText;
    if ('columns' in update || isNew) select.setValue(select.value);
  },
  label(select, text) {
    if (!select.labelObj) select.domObj.classList.remove('select-nolabel');
    setLabel(select, text);
  },
  labelPosition(select, position) {
    setLabelPosition(select, position);
    select.domObj.classList.toggle('select-nolabel', position === 'hidden');
  },
  color: setLabelColor,
  className: besideStates('select-nolabel', 'select-has-value', 'select-disabled', 'select-with-chips'),
};

/** A choice between options that open in a box: one of them, or several. */
export class IonSelect extends Element {
  declare options: Option[];
  /** Unset until something sets it. */
  declare value?: string;
  declare selectedText: string;
  declare multiple?: boolean;
  declare placeHolder?: string;
  declare useChips?: boolean;
  declare title?: string;
  declare subtitle?: string;
  declare canFilter?: boolean | string;
  declare maxWidth?: string;
  declare maxHeight?: string;
  declare cancelText?: string;
  declare okText?: string;
  declare labelPosition?: string | undefined;
  declare color?: string | undefined;
  declare sendOnChange?: boolean;
  declare textObj: HTMLElement;
  declare coverObj: HTMLButtonElement;
  declare clearObj: HTMLElement;
  declare labelObj?: HTMLElement;
  declare errorObj?: HTMLElement;

  override build(definition: WidgetDefinition): void {
    this.options = [];
    this.selectedText = '';
    this.textObj = make('div', 'select-text');
    this.textObj.id = `${this.id}-text`;
    this.coverObj = make('button', 'item-cover disable-hover item-cover-default');
    this.coverObj.type = 'button';
    this.coverObj.setAttribute('aria-haspopup', 'dialog');
    registerClickListener(this, this.coverObj);
    this.clearObj = drawClear('select-clear-icon', () => {
      if (!this.isLocked()) this.setValue('', true);
    });
    const icon = make('div', 'select-icon', make('div', 'select-icon-inner'));
    this.domObj = make('ion-select', '', this.textObj, icon, this.coverObj, this.clearObj);
    this.attachEvents(definition.events);
    this.parent.appendChildObject(this, this.domObj);
    this.updateElement(definition); // a label goes before the select, so that has its place by now
    const { parent } = this;
    if (!isWidget(parent, 'IonItem')) return;
    const hasLabel = this.labelObj ?? parent.elements?.some((child) => isWidget(child, 'IonLabel'));
    if (!hasLabel) this.domObj.classList.add('select-nolabel');
    rowClasses(this)?.add('item-select');
    nameControl(this, this.coverObj, this.textObj);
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
    showError(this, 'select-error-message', this.coverObj, message);
  }
  override visibilityChanged(visible: boolean): void {
    followVisibility(this);
    super.visibilityChanged(visible);
  }

  // ---- The value ----

  /** @param byUser the server side does not know the value yet */
  setValue(value: unknown, byUser = false): void {
    const { selectedText: before, sendOnChange: listened } = this;
    this.value = String(value ?? '');
    this.selectedText = textOf(chosenOf(this.options, this.entries()));
    this.showValue();
    if (byUser) report(this, ['value', 'selectedText'], { id: 'onChange', listened });
    else if (this.selectedText !== before) report(this, ['selectedText']);
  }

  private entries(): string[] {
    return entriesOf(this.value ?? '', this.multiple);
  }

  showValue(): void {
    const { domObj, textObj, selectedText, placeHolder = '', value } = this;
    if (this.useChips && selectedText) {
      const chips = chipsOf(this.options, this.entries(), selectedText);
      const remove = (entry: string): void => {
        if (!this.isLocked()) this.setValue(without(this.entries(), entry), true);
      };
      const drawn = chips.map(({ text, entry }, place) => drawChip(text, place, () => remove(entry)));
      textObj.replaceChildren(...drawn);
    } else textObj.textContent = selectedText || placeHolder;
    textObj.classList.toggle('select-placeholder', !selectedText);
    domObj.classList.toggle('select-with-chips', Boolean(this.useChips));
    domObj.classList.toggle('select-has-value', Boolean(value));
    rowClasses(this)?.toggle('input-has-value', Boolean(value));
  }

  // ---- The choice ----

  private isLocked(): boolean {
    const { disabled } = this.domObj as HTMLElement & { disabled?: boolean };
    return Boolean(disabled) || Client.clientRole === 'ro' || Client.mainFrame.isEditing();
  }

  myClick(): void {
    if (this.isLocked()) return;
    const { subtitle, canFilter, maxWidth, maxHeight, multiple, options } = this;
    const title = this.title ?? encodeMarkup(this.labelText());
    const chosen = new Set(this.entries());
    const inputs = options.map(({ text, value }) => {
      const id = String(value ?? '');
      return { type: multiple ? 'checkbox' : 'radio', label: text, id, checked: chosen.has(id) };
    });
    const buttons = [this.cancelText || 'Cancel', this.okText || 'Ok'];
    createAlert({ title, subtitle, canFilter, maxWidth, maxHeight, inputs, buttons }, (button, values) => {
      if (button === 1) this.setValue(this.choiceOf(values ?? {}), true);
    });
  }

  private labelText(): string {
    const labels = [...(this.domObj.parentElement?.querySelectorAll('ion-label') ?? [])];
    return labels.find((label) => !this.domObj.contains(label))?.textContent ?? '';
  }

  private choiceOf(values: AlertValues): unknown {
    if (!this.multiple) return values['value'];
    return Object.keys(values)
      .filter((id) => values[id])
      .join(',');
  }
}
publish({ IonSelect });
