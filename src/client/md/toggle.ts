import type { MDToggle as Properties } from '../../shared/widgets/md/fields.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { isFromPointer } from '../runtime/frame/touches.ts';
import { Client, publish } from '../runtime/namespace.ts';
import type { Look } from '../ui/class-words.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { takeEvent } from '../ui/events.ts';
import { make } from '../ui/make.ts';
import { changeOf, eventOf } from '../ui/report.ts';
import { applyLook, upgraded } from './helper.ts';
import { componentsOf, upgradeInside, type Toggle } from './kit.ts';
import type { Place } from './place.ts';

const look: Look<Properties, Place> = {
  styling: ['type'],
  words: [({ type }) => `mdl-${type} mdl-js-${type}`],
};

const properties: PropertyTable<MDToggle, Properties> = {
  label({ textObj }, text) {
    textObj.textContent = text;
  },
  group({ inputObj }, name) {
    inputObj.name = name;
  },
  disabled(toggle, given) {
    const disabled = Boolean(given) || Client.clientRole === 'ro';
    toggle.inputObj.disabled = disabled;
    toggle.getComponent()?.[disabled ? 'disable' : 'enable']();
  },
  checked(toggle, given: unknown) {
    const checked = typeof given === 'string' ? given === 'true' : Boolean(given);
    toggle.inputObj.checked = checked;
    const component = toggle.getComponent();
    component?.[checked ? 'check' : 'uncheck']?.(); // a radio button tells the others of its group
    component?.[checked ? 'on' : 'off']?.();
  },
};

/** Something that is on or off: a check box, a radio button, a switch or an icon. */
export class MDToggle extends Element {
  declare inputObj: HTMLInputElement;
  /** Its label, or its icon by name. */
  declare textObj: HTMLElement;
  declare ripple?: boolean;
  declare sendChange?: boolean;

  override build(definition: WidgetDefinition): void {
    const type = String((definition['type'] ||= 'checkbox'));
    const isRadio = type === 'radio';
    this.inputObj = make('input', `mdl-${type}__${isRadio ? 'button' : 'input'}`);
    this.inputObj.type = isRadio ? 'radio' : 'checkbox';
    this.inputObj.disabled = Client.clientRole === 'ro';
    this.textObj = make('span', `mdl-${type}__label${type === 'icon-toggle' ? ' material-icons' : ''}`);
    // A press on the label comes once more, from the field; one is enough for whoever listens.
    this.inputObj.addEventListener('click', (event) => {
      if (isFromPointer(event)) event.stopPropagation();
    });
    this.create(make('label', '', this.inputObj, this.textObj), definition);
    upgraded(this);
    if (this.ripple) upgradeInside(this.domObj);
    if (Client.mainFrame.isEditing()) {
      Object.assign(this.inputObj.style, { visibility: 'hidden', position: 'absolute' });
    }
  }

  override updateElement(set: PropertySet): void {
    applyLook(this, set, look);
    consume(this, set, properties);
    super.updateElement(set);
  }

  override attachEvents(names?: string[]): void {
    if (!names) return;
    this.sendChange = takeEvent(names, 'onChange');
    this.inputObj.onchange = (event) => this.report(event);
    super.attachEvents(names);
  }
  private report(event: Event): void {
    const events = [changeOf(this, 'checked', this.inputObj.checked)];
    if (this.sendChange) events.push(eventOf(this, 'onChange', this.saveEvent(event)));
    Client.mainFrame.sendEvents(events);
  }

  /** What the kit has attached to the label. */
  getComponent(): Toggle | undefined {
    const kit = componentsOf(this.domObj);
    return kit.MaterialCheckbox ?? kit.MaterialRadio ?? kit.MaterialIconToggle ?? kit.MaterialSwitch;
  }
}
publish({ MDToggle });
