import type { IonSelect as Properties } from '../../../shared/widgets/ion/controls.ts';
import type { ValueListEntry } from '../../../shared/value-list.ts';
import type { RowDataUpdate } from '../../../shared/wire/row-data.ts';
import { encodeMarkup } from '../../../shared/markup.ts';
import type { PropertySet, WidgetDefinition } from '../../runtime/element/element.ts';
import { publish } from '../../runtime/namespace.ts';
import { words } from '../../runtime/words.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { report } from '../../ui/report.ts';
import { applyRows } from '../../ui/rows.ts';
import { Chooser, chooserProperties } from '../field/chooser.ts';
import { markRow } from '../field/label.ts';
import { besideStates } from '../field/states.ts';
import { kept } from '../kept.ts';
import { make } from '../../ui/make.ts';
import type { AlertValues } from '../popups/alert-inputs.ts';
import { createAlert } from '../popups/alert.ts';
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
  ...shown('placeHolder'),
  multiple(select, on, set) {
    select.multiple = on;
    if (select.value) set['value'] ??= select.value; // it may name several options now
  },
  ...shown('selectedText'),
  ...kept('title', 'subtitle', 'canFilter'),
  value(select, value) {
    select.setValue(value);
  },
  ...kept('maxWidth', 'maxHeight'),
  ...shown('useChips'),
  list(select, given) {
    const list = (typeof given === 'string' ? JSON.parse(given || '[]') : (given ?? [])) as ValueListEntry[];
    select.options = list.map(({ n, v }) => ({ text: String(n ?? ''), value: v }));
    select.setValue(select.value);
  },
  data(select, update) {
    const rows = select.options.map(({ value, text }) => [value, text]);
    select.options = applyRows(rows, update).map(([value, text]) => ({ value, text: String(text ?? '') }));
    const isNew = !('pos' in update) && !select.selectedText;
    if ('columns' in update || isNew) select.setValue(select.value);
  },
  ...chooserProperties,
  className: besideStates('select-nolabel', 'select-has-value', 'select-disabled', 'select-with-chips'),
};

/** A choice between options that open in a box: one of them, or several. */
export class IonSelect extends Chooser {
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

  override build(definition: WidgetDefinition): void {
    this.options = [];
    this.selectedText = '';
    const icon = make('div', 'select-icon', make('div', 'select-icon-inner'));
    this.buildChooser('select', definition, icon);
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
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

  protected override empty(): void {
    this.setValue('', true);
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
    markRow(this, 'input-has-value', Boolean(value));
  }

  // ---- The choice ----

  myClick(): void {
    if (this.isLocked()) return;
    const { subtitle, canFilter, maxWidth, maxHeight, multiple, options } = this;
    const title = this.title ?? encodeMarkup(this.labelText());
    const chosen = new Set(this.entries());
    const inputs = options.map(({ text, value }) => {
      const id = String(value ?? '');
      return { type: multiple ? 'checkbox' : 'radio', label: text, id, checked: chosen.has(id) };
    });
    const buttons = [this.cancelText || words.cancel, this.okText || 'Ok'];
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
