import moment from 'moment';
import type { MDInput as Properties } from '../../shared/widgets/md/fields.ts';
import { Input } from '../base/input/input.ts';
import type { PropertySet, WidgetDefinition } from '../runtime/element/element.ts';
import { later } from '../runtime/element/owned.ts';
import { setClasses } from '../runtime/element/properties.ts';
import { publish } from '../runtime/namespace.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { dateOf } from '../ui/dates.ts';
import { make } from '../ui/make.ts';
import { MDHelper, upgraded } from './helper.ts';
import { componentsOf, downgrade, upgrade } from './kit.ts';

const day = 'YYYY-MM-DD';
const minute = 'YYYY-MM-DD[T]HH:mm';
const dateFormats: Partial<Record<string, string>> = {
  date: day,
  'date-local': day,
  datetime: minute,
  'datetime-local': minute,
};

/** A point in time as a date field shows it: where the user is. One that can't be read shows as none. */
export function shownValue(value: unknown, type: unknown): unknown {
  const format = dateFormats[String(type)];
  if (!format) return value;
  const date = dateOf(value);
  return date ? moment(date).format(format) : '';
}

const properties: PropertyTable<MDInput, Properties> = {
  floatingLabel(field, floats) {
    field.floatingLabel = floats;
  },
  expandIcon(field, icon) {
    if (icon) field.fold(icon);
    else if (field.expandable) field.unfold();
  },
  value(field, value, set) {
    set['value'] = shownValue(value, set['type'] ?? field.domObj.getAttribute('type'));
  },
  disabled({ outerObj }, disabled, set) {
    outerObj.classList.toggle('is-disabled', Boolean(disabled));
    set['disabled'] = disabled;
  },
  label({ captionObj }, text) {
    captionObj.textContent = text;
  },
};

/** What the classes of the field's nodes follow beside the properties that all widgets of the family have. */
const styling = ['floatingLabel', 'expandIcon', 'errorText'];

/** A text field with its label and its error. */
export class MDInput extends Input {
  /** Holds all that belongs to the field. */
  declare outerObj: HTMLElement;
  declare captionObj: HTMLLabelElement;
  declare errorObj: HTMLElement;
  /** The icon that opens the field. */
  declare iconObj?: HTMLElement;
  declare floatingLabel?: boolean;
  declare fullWidth?: boolean;
  /** The field is hidden behind an icon until somebody presses it. */
  declare expandable?: boolean;

  override build(definition: WidgetDefinition): void {
    const node = make(this.getDOMObjectType(definition['type'] as string | undefined));
    this.captionObj = make('label');
    this.captionObj.htmlFor = this.id;
    this.errorObj = make('span');
    this.outerObj = make('div', '', node, this.captionObj, this.errorObj);
    this.create(node, definition);
    upgraded(this, this.outerObj);
  }
  override getRootObject(): HTMLElement {
    return this.outerObj;
  }

  override updateElement(given?: PropertySet): void {
    const set = given ?? {};
    this.purgeMyProp(set);
    const changed = styling.some((name) => name in set);
    const due = MDHelper.updateElement(set, this);
    consume(this, set, properties);
    if (due || changed || !given) this.showLook();
    const { domObj } = this;
    super.updateElement(set);
    const { MaterialTextfield: field } = componentsOf(this.outerObj);
    if (!field) return;
    if (this.domObj !== domObj) {
      downgrade(this.outerObj); // the type has changed the node to which the kit listens
      upgrade(this.outerObj);
    } else if ('value' in set) field.change((domObj as HTMLInputElement).value);
  }

  private showLook(): void {
    const words = [
      'mdl-textfield mdl-js-textfield',
      this.floatingLabel && 'mdl-textfield--floating-label',
      this.expandable && 'mdl-textfield--expandable',
      this.fullWidth && 'mdl-textfield--full-width',
      this.outerObj.parentNode && 'is-upgraded',
      this.errorObj.textContent && 'is-invalid',
      (this.domObj as HTMLInputElement).value && 'is-dirty',
      MDHelper.updateClass(this),
    ];
    this.outerObj.className = words.filter(Boolean).join(' ');
    setClasses(this, 'mdl-textfield__input');
    this.captionObj.className = 'mdl-textfield__label';
    this.errorObj.className = 'mdl-textfield__error';
  }

  /** Puts the field behind an icon, where there is no room for its error. */
  fold(icon: string): void {
    if (!this.expandable) {
      this.iconObj = make('i', 'material-icons');
      const opener = make('label', 'mdl-button mdl-js-button mdl-button--icon want-click', this.iconObj);
      opener.htmlFor = this.id;
      const holder = make('div', 'mdl-textfield__expandable-holder', this.domObj, this.captionObj);
      this.outerObj.replaceChildren(opener, holder);
    }
    this.iconObj!.textContent = icon;
    this.expandable = true;
  }
  unfold(): void {
    this.outerObj.replaceChildren(this.domObj, this.captionObj, this.errorObj);
    this.expandable = false;
  }

  override setError(message = '', fromServer?: boolean): void {
    super.setError(message, fromServer);
    if (this.errorObj.textContent !== message) this.errorObj.textContent = message;
    // After the kit, which judges the field by itself as the user types.
    later(this, 10, () => this.outerObj.classList.toggle('is-invalid', message !== ''));
  }
}
publish({ MDInput });
