import type { IonSearchbar as Properties } from '../../../shared/widgets/ion/controls.ts';
import type { UiEvent } from '../../../shared/wire/ui-event.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../../runtime/element/element.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import type { EventName } from '../../../shared/widgets/events.ts';
import { takeEvent } from '../../ui/events.ts';
import { later, owned } from '../../runtime/element/owned.ts';
import { words } from '../../runtime/words.ts';
import { changeOf, eventOf } from '../../ui/report.ts';
import { joined, kept, styling } from '../kept.ts';
import { make } from '../../ui/make.ts';
import { named } from '../marks.ts';
import { onPress } from '../on-press.ts';
import { Ion } from '../platform.ts';

const states = ['searchbar-has-focus', 'searchbar-has-value', 'searchbar-left-aligned'];

const properties: PropertyTable<IonSearchbar, Properties> = {
  color: named('color'),
  placeholder(bar, text) {
    bar.input.placeholder = bar.input.ariaLabel = text ?? '';
    bar.positionElements();
  },
  ...kept('clearOnFocus', 'preventClick'),
  disabled({ input }, disabled) {
    if (disabled) input.setAttribute('disabled', 'true');
    else input.removeAttribute('disabled');
  },
  value(bar, value) {
    bar.input.value = value ?? '';
    bar.showState();
  },
  cancelText({ cancelButton }, text) {
    if (Ion.platform === 'ios') cancelButton.firstElementChild!.textContent = text;
    else cancelButton.ariaLabel = text;
  },
  ...styling('showCancel'), // last: the classes that it keeps are set by now
};

const day = 24 * 60 * 60 * 1000;

/** A field to search for a text. On "ios" the empty field shows its placeholder in the middle until it has the focus. */
export class IonSearchbar extends Element {
  declare input: HTMLInputElement;
  declare icon: HTMLElement;
  declare cancelButton: HTMLElement;
  declare className?: string;
  declare showCancel?: boolean;
  declare color?: string;
  declare clearOnFocus?: boolean;
  declare preventClick?: boolean;
  declare sendOnInput?: boolean;
  declare sendOnChange?: boolean;
  /** The field has been cleared and the user is still in it: "onChange" follows when he leaves it empty. */
  declare deferClearValue?: boolean;
  /** px of the placeholder with that text. */
  declare measured?: { text: string; width: number };

  override build(definition: WidgetDefinition): void {
    const isIos = Ion.platform === 'ios';
    this.icon = make('div', 'searchbar-search-icon');
    this.input = make('input', 'searchbar-input');
    this.input.type = 'text';
    this.input.setAttribute('role', 'searchbox');
    this.input.placeholder = this.input.ariaLabel = words.search;
    if (Client.clientRole === 'ro') this.input.readOnly = true;
    const clear = this.drawButton('searchbar-clear-icon disable-hover button button-clear', words.clear);
    const classes = `searchbar-${Ion.platform}-cancel disable-hover button button-clear`;
    this.cancelButton = this.drawButton(isIos ? classes : `${classes} button-clear-dark`, words.cancel);
    const inner = make('span', 'button-inner', isIos ? words.cancel : make('ion-icon', 'ion-md-arrow-back'));
    this.cancelButton.append(inner);
    const container = make('div', 'searchbar-input-container', this.icon, this.input, clear);
    if (!isIos) container.prepend(this.cancelButton);
    const node = make('ion-searchbar', '', container);
    if (isIos) node.append(this.cancelButton);

    onPress(clear, (event) => {
      event.preventDefault(); // the field keeps the focus
      this.clearValue(event, true);
      Client.mainFrame.sendEvents([eventOf(this, 'onClear', this.saveEvent(event))]);
      event.stopPropagation();
    });
    onPress(this.cancelButton, (event) => this.cancel(event));
    this.listenToInput();
    owned(this, () => {
      if (document.activeElement === this.input) this.allowClicks();
    });
    definition['className'] ??= '';
    this.create(node, definition);
    this.positionElements();
  }

  /** Keys need neither button: the field can be emptied, and Escape cancels. */
  private drawButton(className: string, label: string): HTMLElement {
    const button = make('button', className);
    button.type = 'button';
    button.tabIndex = -1;
    button.ariaLabel = label;
    return button;
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }
  classes(): string {
    const { classList } = this.domObj;
    const now = states.filter((state) => classList.contains(state));
    return joined(this.showCancel && 'searchbar-show-cancel', 'searchbar-active', ...now, this.className);
  }

  // ---- What the user does ----

  private listenToInput(): void {
    const { input } = this;
    input.addEventListener('keyup', ({ key }) => {
      if (key === 'Enter') input.blur(); // the page then tells whether the text has changed
    });
    input.addEventListener('keydown', (event) => {
      if (event.key !== 'Escape' || !this.showCancel) return;
      event.stopPropagation();
      this.cancel(event);
    });
    input.addEventListener('focus', (event) => {
      this.domObj.classList.add('searchbar-has-focus');
      if (this.clearOnFocus) this.clearValue(event, true, true);
      this.positionElements();
      if (this.preventClick) Client.mainFrame.preventClick(day);
    });
    input.addEventListener('blur', (event) => {
      this.domObj.classList.remove('searchbar-has-focus');
      this.positionElements();
      this.allowClicks();
      const isWaiting = this.deferClearValue;
      this.deferClearValue = false;
      if (isWaiting && !input.value) this.clearValue(event, false, true);
    });
    input.addEventListener('input', () => {
      this.showState();
      this.deferClearValue = false;
    });
  }

  /** Ends the time in which only the search bar takes clicks. */
  private allowClicks(): void {
    if (this.preventClick) Client.mainFrame.preventClick();
  }

  private cancel(event: Event): void {
    event.preventDefault(); // what comes below the finger meanwhile is not pressed
    this.clearValue(event);
    Client.mainFrame.sendEvents([eventOf(this, 'onCancel', this.saveEvent(event))]);
    this.input.blur();
  }

  override attachEvents(names?: string[]): void {
    const tell = (type: string, id: EventName, withValue: boolean): boolean => {
      if (!takeEvent(names, id)) return false;
      this.input.addEventListener(type, (event) => {
        const events = [eventOf(this, id, this.saveEvent(event))];
        if (withValue) events.unshift(changeOf(this, 'value', this.input.value));
        Client.mainFrame.sendEvents(events);
      });
      return true;
    };
    this.sendOnChange = tell('change', 'onChange', true);
    this.sendOnInput = tell('input', 'onInput', true);
    tell('focus', 'onFocus', false);
    tell('blur', 'onBlur', false);
    super.attachEvents(names);
  }

  /**
   * Empties the field and tells the server side.
   * @param refocus the user goes on in the field
   * @param force also when it is empty
   */
  clearValue(event: Event | undefined, refocus = false, force = false): void {
    const { input } = this;
    if (refocus && !force) {
      input.focus();
      later(this, 50, () => input.focus());
    }
    if ((!input.value && !force) || Client.clientRole === 'ro') return;
    const content: Record<string, unknown> = { ...(this.saveEvent(event) as object | undefined) };
    if (document.activeElement === input) content['hasFocus'] = true;
    this.updateElement({ value: '' });
    const events: UiEvent[] = [changeOf(this, 'value', '')];
    if (this.sendOnInput) events.push(eventOf(this, 'onInput', content));
    if (this.sendOnChange) {
      if (refocus) later(this, 100, () => (this.deferClearValue = true));
      else events.push(eventOf(this, 'onChange', content));
    }
    Client.mainFrame.sendEvents(events);
  }

  // ---- Places ----

  showState(): void {
    this.domObj.classList.toggle('searchbar-has-value', this.input.value !== '');
    this.positionElements();
  }

  positionElements(): void {
    if (Ion.platform !== 'ios') return;
    const isLeft = this.shouldAlignLeft();
    this.positionInputPlaceholder(isLeft);
    this.positionCancelButton();
    this.domObj.classList.toggle('searchbar-left-aligned', isLeft);
  }
  private shouldAlignLeft(): boolean {
    return this.input.value !== '' || this.domObj.classList.contains('searchbar-has-focus');
  }
  private positionInputPlaceholder(isLeft: boolean): void {
    const { input, icon } = this;
    if (isLeft) {
      input.removeAttribute('style');
      icon.removeAttribute('style');
      return;
    }
    const text = input.placeholder;
    if (this.measured?.text !== text) this.measured = { text, width: widthOf(text) };
    const half = this.measured!.width / 2;
    input.style.paddingLeft = `calc(50% - ${half}px)`;
    icon.style.marginLeft = `calc(50% - ${half + 30}px)`;
  }
  /** Without the focus the button lies beyond the edge. */
  private positionCancelButton(): void {
    const { offsetWidth, style } = this.cancelButton;
    if (!offsetWidth) return;
    style.marginRight = this.domObj.classList.contains('searchbar-has-focus') ? '0' : `${-offsetWidth}px`;
  }
}
publish({ IonSearchbar });

/** px that a text takes in the font of the page. */
function widthOf(text: string): number {
  const node = make('span', '', text);
  document.body.append(node);
  const { width } = node.getBoundingClientRect();
  node.remove();
  return width;
}
