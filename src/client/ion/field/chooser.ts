import type { Labelled } from '../../../shared/widgets/ion/controls.ts';
import { Element, type WidgetDefinition } from '../../runtime/element/element.ts';
import { Client } from '../../runtime/namespace.ts';
import type { PropertyTable } from '../../ui/consume.ts';
import { takeEvent } from '../../ui/events.ts';
import { isWidget } from '../../ui/is-widget.ts';
import { make } from '../../ui/make.ts';
import { registerClickListener } from '../press.ts';
import { drawClear } from './clear-button.ts';
import { showError } from './error-line.ts';
import {
  followVisibility,
  nameControl,
  onLabels,
  markRow,
  rowLabel,
  setLabel,
  setLabelColor,
  setLabelPosition,
} from './label.ts';

interface Properties extends Labelled {
  clear: boolean;
  disabled: boolean;
}

export const chooserProperties: PropertyTable<Chooser, Properties> = {
  disabled(field, disabled, set) {
    field.domObj.classList.toggle(`${field.kind}-disabled`, Boolean(disabled));
    field.coverObj.disabled = Boolean(disabled);
    markRow(field, `item-${field.kind}-disabled`, Boolean(disabled));
    set['disabled'] = disabled;
  },
  label: setLabel,
  labelPosition(field, position) {
    setLabelPosition(field, position);
    field.showLabels();
  },
  color: setLabelColor,
  clear({ clearObj }, shown) {
    clearObj.style.display = shown ? '' : 'none';
  },
};

/** A field that shows what was chosen. A press opens something in which another choice is made. */
export abstract class Chooser extends Element {
  declare kind: 'select' | 'datetime';
  declare textObj: HTMLElement;
  /** Takes the presses. */
  declare coverObj: HTMLButtonElement;
  declare clearObj: HTMLElement;
  declare errorObj?: HTMLElement;
  declare labelPosition?: string | undefined;
  declare color?: string | undefined;
  declare sendOnChange?: boolean;

  /** @param parts nodes behind the text */
  protected buildChooser(kind: Chooser['kind'], definition: WidgetDefinition, ...parts: Node[]): void {
    this.kind = kind;
    this.textObj = make('div', `${kind}-text`);
    this.textObj.id = `${this.id}-text`;
    this.coverObj = make('button', 'item-cover disable-hover item-cover-default');
    this.coverObj.type = 'button';
    this.coverObj.ariaHasPopup = 'dialog';
    registerClickListener(this, this.coverObj);
    this.clearObj = drawClear(`${kind}-clear-icon`, () => {
      if (!this.isLocked()) this.empty();
    });
    this.domObj = make(`ion-${kind}`, '', this.textObj, ...parts, this.coverObj, this.clearObj);
    this.attachEvents(definition.events);
    this.parent.appendChildObject(this, this.domObj);
    this.updateElement(definition); // a label goes before the field, so that has its place by now
    nameControl(this, this.coverObj, this.textObj);
    onLabels(this, () => this.showLabels());
    markRow(this, `item-${kind}`);
  }
  /** The text has more room in a row without a label. */
  showLabels(): void {
    const { domObj, kind, labelObj, labelPosition, parent } = this;
    const isBare = isWidget(parent, 'IonItem') && !labelObj && !rowLabel(this);
    domObj.classList.toggle(`${kind}-nolabel`, isBare || labelPosition === 'hidden');
  }

  /** The user wants nothing. */
  protected abstract empty(): void;

  protected isLocked(): boolean {
    const { disabled } = this.domObj as HTMLElement & { disabled?: boolean };
    return Boolean(disabled) || Client.clientRole === 'ro' || Client.mainFrame.isEditing();
  }

  override attachEvents(names?: string[]): void {
    this.sendOnChange = takeEvent(names, 'onChange');
    super.attachEvents(names);
  }
  override focus(): void {
    this.coverObj.focus();
  }
  override setError(message?: string, fromServer?: boolean): void {
    super.setError(message, fromServer);
    showError(this, `${this.kind}-error-message`, this.coverObj, message);
  }
  override visibilityChanged(visible: boolean): void {
    followVisibility(this);
    super.visibilityChanged(visible);
  }
}
