import type { MDToggle as Properties } from '../../shared/widgets/md/fields.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { isFromPointer } from '../runtime/frame/touches.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { capitalize } from '../runtime/utils.ts';
import type { Look } from '../ui/class-words.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { takeEvent } from '../ui/events.ts';
import { make } from '../ui/make.ts';
import { changeOf, eventOf } from '../ui/report.ts';
import { applyLook, upgraded } from './helper.ts';
import { componentsOf, downgrade, upgrade, upgradeInside, type Toggle } from './kit.ts';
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
    inputObj.name = name ?? '';
  },
  disabled(toggle, given, set) {
    const disabled = Boolean(given) || Client.clientRole === 'ro';
    set['disabled'] = disabled; // for the label, which takes no presses then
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
  declare type?: string;
  declare sendChange?: boolean;

  override build(definition: WidgetDefinition): void {
    definition['type'] ||= 'checkbox';
    this.inputObj = make('input');
    this.inputObj.disabled = Client.clientRole === 'ro';
    this.textObj = make('span');
    // A press on the label comes once more, from the field; one is enough for whoever listens.
    this.inputObj.addEventListener('click', (event) => {
      if (isFromPointer(event)) event.stopPropagation();
    });
    this.create(make('label', '', this.inputObj, this.textObj), definition);
    upgraded(this);
    if (this.ripple) upgradeInside(this.domObj);
    if (this.inputObj.checked) this.getComponent()?.check?.(); // a radio button tells the others of its group
    if (Client.mainFrame.isEditing()) {
      Object.assign(this.inputObj.style, { visibility: 'hidden', position: 'absolute' });
    }
  }

  override updateElement(set: PropertySet): void {
    const { type } = this;
    applyLook(this, set, look);
    if (this.type !== type) this.dressParts(type !== undefined);
    consume(this, set, properties);
    super.updateElement(set);
  }

  /** Another kind has other parts. What the kit has drawn for the old one goes. */
  private dressParts(isAgain: boolean): void {
    const { type, inputObj, textObj, domObj } = this;
    const isRadio = type === 'radio';
    if (isAgain) downgrade(domObj);
    domObj.replaceChildren(inputObj, textObj);
    inputObj.type = isRadio ? 'radio' : 'checkbox';
    inputObj.className = `mdl-${type}__${isRadio ? 'button' : 'input'}`;
    textObj.className = `mdl-${type}__label${type === 'icon-toggle' ? ' material-icons' : ''}`;
    if (!isAgain) return;
    upgrade(domObj);
    if (this.ripple) upgradeInside(domObj);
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

  /** What the kit has attached to the label for its present kind. */
  getComponent(): Toggle | undefined {
    const name = (this.type ?? '').split('-').map(capitalize).join(''); // "icon-toggle" is an IconToggle
    return componentsOf(this.domObj)[`Material${name}` as 'MaterialCheckbox'];
  }
}
publish({ MDToggle });
