import type {
  IonSegment as Properties,
  IonSegmentButton as ButtonProperties,
} from '../../../shared/widgets/ion/controls.ts';
import { actAsButton } from '../../ui/reach.ts';
import { Container } from '../../base/container/container.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../../runtime/element/element.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { takeEvent } from '../../ui/events.ts';
import { later } from '../../runtime/element/owned.ts';
import { report } from '../../ui/report.ts';
import { getIconClass } from '../icons.ts';
import { joined, styling } from '../kept.ts';
import { make } from '../../ui/make.ts';
import { named } from '../marks.ts';
import { registerClickListener } from '../press.ts';

const properties: PropertyTable<IonSegment, Properties> = {
  color: named('color'),
  value(segment, value) {
    segment.setValue(value);
  },
};

/** A row of buttons. With a value, the button that has it is on; without one, the screen itself marks a button. */
export class IonSegment extends Container {
  declare value: unknown;
  declare color?: string;
  declare sendOnChange?: boolean;

  override build(definition: WidgetDefinition): void {
    definition['tag'] = 'ion-segment';
    super.build(definition);
    this.domObj.setAttribute('role', 'group');
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }
  override attachEvents(names?: string[]): void {
    this.sendOnChange = takeEvent(names, 'onChange');
    super.attachEvents(names);
  }

  /** The first value is the screen's own and not told, unless the user has chosen it. */
  setValue(value: unknown, byUser = false): void {
    const { value: before, sendOnChange: listened } = this;
    this.value = value;
    if (value === before) return;
    later(this, 0, () => {
      for (const button of this.getElements(IonSegmentButton)) (button as IonSegmentButton).showState();
      if (before || byUser) report(this, ['value'], { id: 'onChange', listened });
    });
  }
}

const buttonProperties: PropertyTable<IonSegmentButton, ButtonProperties> = {
  ...styling(),
  label(button, label) {
    button.label = label;
    button.domObj.textContent = label;
    button.iconObj = undefined;
  },
  disabled(button, disabled, set) {
    button.enabled = !disabled;
    button.domObj.tabIndex = disabled ? -1 : 0;
    button.domObj.ariaDisabled = String(Boolean(disabled));
    set['className'] = button.classes();
  },
  cmdKey(button, key) {
    if (key) button.cmdKey = key.toUpperCase();
  },
  icon(button, icon) {
    if (button.label) return;
    if (!icon) {
      button.iconObj?.remove();
      button.iconObj = undefined;
      return;
    }
    if (!button.iconObj) button.domObj.append((button.iconObj = make('ion-icon')));
    button.iconObj.className = getIconClass(icon);
  },
};

export class IonSegmentButton extends Element {
  declare label?: string;
  declare className?: string;
  declare iconObj?: HTMLElement | undefined;

  override build(definition: WidgetDefinition): void {
    const node = make('ion-segment-button');
    registerClickListener(this, node);
    actAsButton(node);
    definition['className'] ??= '';
    this.create(node, definition);
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, buttonProperties);
    super.updateElement(set);
    this.showState();
  }
  classes(): string {
    return joined('segment-button', this.enabled === false && 'segment-button-disabled', this.className);
  }

  /** Looks on or off. The screen marks the button by a class when the segment has no value. */
  showState(): void {
    const { domObj, parent } = this;
    const { value } = parent as IonSegment;
    if (value !== undefined) domObj.classList.toggle('segment-activated', this.value === value);
    domObj.ariaPressed = String(domObj.classList.contains('segment-activated'));
  }
  private get value(): unknown {
    return (this.domObj as HTMLElement & { value?: unknown }).value;
  }

  myClick(): void {
    if (this.value === undefined || Client.clientRole === 'ro') return;
    (this.parent as IonSegment).setValue(this.value, true);
  }
}
publish({ IonSegment, IonSegmentButton });
