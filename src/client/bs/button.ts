import type { BSButton as Properties } from '../../shared/widgets/bs/content.ts';
import { Button } from '../base/button.ts';
import type { Parent, PropertySet, WidgetDefinition } from '../runtime/element/element.ts';
import { later, owned } from '../runtime/element/owned.ts';
import { publish } from '../runtime/namespace.ts';
import { ending, isNew, when, type Look } from '../ui/class-words.ts';
import { make } from '../ui/make.ts';
import type { BSGroup } from './group.ts';
import { applyLook } from './helper.ts';
import { disable, leaveToKit } from './nodes.ts';
import { placeOf, side, type Place } from './place.ts';

const look: Look<Properties, Place> = {
  styling: ['btnstyle', 'height', 'block', 'active', 'split', 'toggleable'],
  words: [
    'btn',
    ({ btnstyle }) => `btn-${btnstyle || 'default'}`,
    (_, { inBar }) => inBar && 'navbar-btn',
    ending('btn-', 'height'),
    when('block', 'btn-block'),
    when('active', 'active'),
    ({ split }, { opensMenu }) => opensMenu && !split && 'dropdown-toggle',
    side,
  ],
};

/** The kinds of groups whose buttons the user turns on and off. */
const switches = new Map([
  ['btn-check', 'checkbox'],
  ['btn-radio', 'radio'],
]);

/** A push button, one that goes on and off, or one that opens the menu beside it. */
export class BSButton extends Button {
  declare active?: boolean;
  declare split?: boolean;
  declare toggleable?: boolean;
  /** The arrow that stands for a menu. */
  declare caretObj?: HTMLElement;
  /** A button of its own beside this one that opens the menu. */
  declare splitObj?: HTMLButtonElement | undefined;
  declare inputObj?: HTMLInputElement;

  override build(definition: WidgetDefinition): void {
    const { justified, group } = placeOf(this);
    const type = switches.get(group ?? '');
    if (justified) definition['tag'] = 'a';
    if (type) definition['tag'] = 'label';
    definition['type'] ??= 'button';
    this.foreignClasses = ['focus']; // the kit shows by it where the keyboard is
    super.build(definition);
    leaveToKit(this.domObj);
    if (!type) return;
    const { domObj, active, parent } = this;
    const input = (this.inputObj = make('input'));
    const { disabled } = domObj as HTMLButtonElement;
    Object.assign(input, {
      type,
      autocomplete: 'off',
      checked: Boolean(active),
      disabled: Boolean(disabled),
    });
    if (type === 'radio') input.name = (parent as BSGroup).name || parent.id;
    domObj.append(input);
    for (const name of ['role', 'tabindex']) domObj.removeAttribute(name); // keys go to the field in it
  }

  override updateElement(set: PropertySet): void {
    const { domObj, inputObj } = this;
    // The user's choice stays when only the look changes.
    if (!isNew(this) && (inputObj || this.toggleable)) this.active = domObj.classList.contains('active');
    if (applyLook(this, set, look)) {
      const { opensMenu, group } = placeOf(this);
      if (opensMenu) this.drawCaret();
      // In a group of switches the kit would turn it twice.
      else if (this.toggleable && !switches.has(group ?? '')) domObj.dataset['toggle'] = 'button';
      else delete domObj.dataset['toggle'];
      if (inputObj) inputObj.checked = Boolean(this.active);
      if (group === 'btn-radio' && this.active) this.leaveOthers();
    }
    super.updateElement(set);
    const own = this.ownObj();
    if (own && !own.parentNode) domObj.append(own); // a text of markup has wiped it out
    if ('disabled' in set && domObj.localName !== 'button') {
      disable(domObj, Boolean(set['disabled']));
      if (inputObj) inputObj.disabled = Boolean(set['disabled']);
    }
    this.drawSplit();
  }

  /** The server side may not know which one the user has chosen. */
  private leaveOthers(): void {
    for (const { domObj } of this.parent.elements ?? []) {
      if (domObj !== this.domObj) domObj.classList.remove('active');
    }
  }

  /** What stands last in the button, after its text and the widgets in it. */
  private ownObj(): HTMLElement | undefined {
    return this.inputObj ?? (this.split ? undefined : this.caretObj);
  }
  override appendChildObject(child: Parent, node: Node): void {
    super.appendChildObject(child, node);
    const own = this.ownObj();
    if (own) this.domObj.append(own);
  }

  /** The kit's own handlers act on the click further up; the widgets there pass it over. */
  override preventClickPolicy(): string {
    return 'prevent';
  }

  /** The arrow stands in this button, which then opens the menu, or in one beside it. */
  private drawCaret(): void {
    const caret = (this.caretObj ??= make('span', 'caret'));
    if (!this.split) {
      this.domObj.dataset['toggle'] = 'dropdown';
      this.domObj.append(caret);
      this.splitObj?.remove();
      this.splitObj = undefined;
      return;
    }
    delete this.domObj.dataset['toggle'];
    if (this.splitObj) return;
    const button = (this.splitObj = make('button', '', caret));
    button.type = 'button';
    button.dataset['toggle'] = 'dropdown';
    leaveToKit(button);
    // By then this one has its place in the page.
    later(this, 0, () => {
      if (this.splitObj === button) this.domObj.after(button);
    });
    owned(this, () => button.remove());
  }

  /** Both parts look the same, and come and go together. */
  private drawSplit(): void {
    const { domObj, splitObj: part } = this;
    if (!part) return;
    part.className = `${domObj.className} dropdown-toggle`;
    part.style.cssText = domObj.style.cssText;
    part.disabled = (domObj as HTMLButtonElement).disabled;
  }
}
publish({ BSButton });
