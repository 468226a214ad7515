import type { Switch as Properties, SwitchOptions } from '../../shared/widgets/wrappers/switch.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { takeEvent } from '../ui/events.ts';
import { libraryOptions } from '../ui/library-options.ts';
import { ownClass } from '../ui/own-class.ts';
import { changeOf, eventOf } from '../ui/report.ts';

/** What the sheet reads. */
const variables: Record<Exclude<keyof SwitchOptions, 'size'>, string> = {
  color: '--switch-on',
  secondaryColor: '--switch-off',
  jackColor: '--switch-jack-on',
  jackSecondaryColor: '--switch-jack-off',
  speed: '--switch-speed',
};

const properties: PropertyTable<Switch, Properties> = {
  options({ domObj }, given) {
    const options = libraryOptions(given) as SwitchOptions;
    for (const [name, variable] of Object.entries(variables)) {
      const value = options[name as keyof typeof variables];
      if (value) domObj.style.setProperty(variable, value);
    }
    if (options.size) domObj.dataset['size'] = options.size;
    switchAtOnce(domObj);
  },
  disabled({ inputObj }, disabled) {
    inputObj.disabled = disabled;
  },
  checked({ inputObj, domObj }, checked) {
    inputObj.checked = checked;
    switchAtOnce(domObj);
  },
  className: ownClass('switch'),
};

/** Only the user's own changes are animated. */
function switchAtOnce(node: HTMLElement): void {
  for (const movement of node.getAnimations({ subtree: true })) movement.finish();
}

/** A checkbox that slides. It lies over the whole switch, unseen, so that mouse, finger and keyboard reach it. */
export class Switch extends Element {
  declare inputObj: HTMLInputElement;
  declare sendChange?: boolean;

  override build(definition: WidgetDefinition): void {
    this.inputObj = document.createElement('input');
    this.inputObj.type = 'checkbox';
    this.inputObj.setAttribute('role', 'switch');
    const jack = document.createElement('i');
    const node = document.createElement('span');
    node.className = 'switch';
    node.append(this.inputObj, jack);
    this.create(node, definition);
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }

  /** What is listened to happens on the checkbox. */
  override attachEvents(names?: string[]): void {
    const isListened = takeEvent(names, 'onChange');
    this.inputObj.addEventListener('change', (event) => {
      const events = [changeOf(this, 'checked', this.inputObj.checked)];
      if (isListened) events.push(eventOf(this, 'onChange', this.saveEvent(event)));
      Client.mainFrame.sendEvents(events);
    });
    const { domObj } = this;
    this.domObj = this.inputObj;
    super.attachEvents(names);
    this.domObj = domObj;
  }
}
publish({ Switch });
