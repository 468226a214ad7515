import type { MDInput as Properties } from '../../shared/widgets/md/fields.ts';
import { Input } from '../base/input/input.ts';
import type { PropertySet, WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import { when, type Look } from '../ui/class-words.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { shownDate } from '../ui/dates.ts';
import { make } from '../ui/make.ts';
import { applyLook, upgraded } from './helper.ts';
import { componentsOf, downgrade, upgrade } from './kit.ts';
import type { Place } from './place.ts';

/** Where something shows without a value, and the label would lie over it. A text that only shows has no type. */
const isNeverEmpty = ({ type, placeholder }: HTMLInputElement): boolean =>
  Boolean(placeholder) || !type || /^(date|time|month|week|file|color|select)/.test(type);

const look: Look<Properties, Place> = {
  styling: ['floatingLabel', 'expandIcon'],
  words: [
    'mdl-textfield mdl-js-textfield',
    when('floatingLabel', 'mdl-textfield--floating-label'),
    when('expandIcon', 'mdl-textfield--expandable'),
    when('fullWidth', 'mdl-textfield--full-width'),
  ],
};

const properties: PropertyTable<MDInput, Properties> = {
  value(field, value, set) {
    set['value'] = shownDate(value, set['type'] ?? field.domObj.getAttribute('type'));
  },
  disabled({ outerObj }, disabled, set) {
    outerObj.classList.toggle('is-disabled', Boolean(disabled));
    set['disabled'] = disabled;
  },
  label({ captionObj }, text) {
    captionObj.textContent = text;
  },
};

/** A text field with its label and its error. */
export class MDInput extends Input {
  /** Holds all that belongs to the field. */
  declare outerObj: HTMLElement;
  declare captionObj: HTMLLabelElement;
  declare errorObj: HTMLElement;
  /** Opens the field when it is pressed. */
  declare iconObj?: HTMLElement | undefined;
  declare expandIcon?: string;
  declare className?: string;

  override build(definition: WidgetDefinition): void {
    const node = make(
      this.getDOMObjectType(definition['type'] as string | undefined),
      'mdl-textfield__input',
    );
    this.captionObj = make('label', 'mdl-textfield__label');
    this.captionObj.htmlFor = this.id;
    this.errorObj = make('span', 'mdl-textfield__error');
    this.outerObj = make('div', '', node, this.captionObj, this.errorObj);
    this.outerObj.addEventListener('click', ({ target }) => {
      if (target === this.outerObj) this.domObj.focus(); // the kit lets presses through its labels, also above the field
    });
    this.create(node, definition);
    upgraded(this, this.outerObj);
    this.judge();
  }
  override getRootObject(): HTMLElement {
    return this.outerObj;
  }

  /** Without properties it makes its classes anew. */
  override updateElement(set: PropertySet = { className: this.className }): void {
    const { domObj, outerObj } = this;
    applyLook(this, set, look, outerObj);
    if (this.expandIcon || this.iconObj) this.showIcon();
    consume(this, set, properties);
    super.updateElement(set);
    outerObj.classList.toggle('has-placeholder', isNeverEmpty(this.domObj as HTMLInputElement));
    const { MaterialTextfield: kit } = componentsOf(outerObj);
    if (!kit) return;
    if (this.domObj !== domObj) {
      downgrade(outerObj); // the type has changed the node to which the kit listens
      upgrade(outerObj);
      this.judge();
    } else if ('value' in set || 'type' in set) kit.change((domObj as HTMLInputElement).value);
    else kit.checkDirty(); // a select may have got the option that its value names
  }

  /** A field is wrong when it shows an error. For the kit it would also be while the user has yet to come to it, or types. */
  private judge(): void {
    const { MaterialTextfield: kit } = componentsOf(this.outerObj);
    if (kit) kit.checkValidity = () => this.markError();
    this.markError();
  }
  private markError(): void {
    this.outerObj.classList.toggle('is-invalid', Boolean(this.errorObj.textContent));
  }

  /** Puts the field behind its icon, where there is no room for an error, or into the open again. */
  private showIcon(): void {
    const { domObj, captionObj, errorObj, outerObj, expandIcon } = this;
    if (!expandIcon) {
      this.iconObj = undefined;
      outerObj.replaceChildren(domObj, captionObj, errorObj);
      return;
    }
    if (!this.iconObj) {
      this.iconObj = make('i', 'material-icons');
      const opener = make('label', 'mdl-button mdl-js-button mdl-button--icon want-click', this.iconObj);
      opener.htmlFor = this.id;
      outerObj.replaceChildren(opener, make('div', 'mdl-textfield__expandable-holder', domObj, captionObj));
    }
    this.iconObj.textContent = expandIcon;
  }

  override setError(message = '', fromServer?: boolean): void {
    super.setError(message, fromServer);
    if (this.errorObj.textContent !== message) this.errorObj.textContent = message;
    this.markError();
  }
}
publish({ MDInput });
