import type { IonNavBar as Properties } from '../../../shared/widgets/ion/bars.ts';
import type { PropertySet, WidgetDefinition } from '../../runtime/element/element.ts';
import { previewPage } from '../../runtime/device/viewport.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { words } from '../../runtime/words.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { takeEvent } from '../../ui/events.ts';
import { eventOf } from '../../ui/report.ts';
import { goBack } from '../back/back-handlers.ts';
import { getIconClass } from '../icons.ts';
import { make } from '../../ui/make.ts';
import { IonMenu } from '../menu/menu.ts';
import { Ion } from '../platform.ts';
import { registerClickListener } from '../press.ts';
import { IonToolbar } from '../simple/toolbar.ts';
import { endTyping } from '../typing.ts';

const properties: PropertyTable<IonNavBar, Properties> = {
  backButtonText(bar, text) {
    bar.backButtonText = text ?? '';
    bar.showBackText();
  },
  backButton(bar, shown) {
    bar.toggleButton('backButton', shown);
    bar.showBackText();
  },
  menuButton(bar, shown) {
    bar.toggleButton('menuButton', shown);
  },
};

const buttons = {
  backButton: {
    icon: 'arrow-back',
    classes: 'back-button disable-hover bar-button bar-button-default show-back-button',
  },
  menuButton: {
    icon: 'menu',
    classes: 'disable-hover bar-button bar-button-default bar-button-menutoggle',
  },
};

/** The bar of a page, with the buttons that lead away from it. */
export class IonNavBar extends IonToolbar {
  declare backButtonText: string;
  declare backButton?: HTMLElement | undefined;
  declare menuButton?: HTMLElement | undefined;
  declare sendBackButton?: boolean;
  declare sendMenuButton?: boolean;

  override build(definition: WidgetDefinition): void {
    this.backButtonText = `<${words.back}`;
    if (definition['menuButton'] === undefined) {
      const menu = this.getMenu();
      definition['menuButton'] = menu && !menu.domObj.contains(this.parent.domObj); // not in the menu itself
    }
    this.buildBar('ion-navbar', 'toolbar show-navbar', definition);
    this.updateElement({ className: this.className }); // the status bar may lie over it, which shows in its place
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }
  override attachEvents(names?: string[]): void {
    this.sendBackButton ||= takeEvent(names, 'onBackButton');
    this.sendMenuButton ||= takeEvent(names, 'onMenuButton');
    super.attachEvents(names);
  }

  // ---- The two buttons ----

  toggleButton(name: keyof typeof buttons, shown: boolean): void {
    if (shown && !this[name]) {
      this[name] = this.drawButton(name);
      const next = name === 'backButton' ? this.menuButton : undefined;
      (next ?? this.contentObj).before(this[name]);
    } else if (!shown) {
      this[name]?.remove();
      this[name] = undefined;
    }
  }

  private drawButton(name: keyof typeof buttons): HTMLElement {
    const { classes, icon } = buttons[name];
    const inner = make('span', 'button-inner', make('ion-icon', `back-button-icon ${getIconClass(icon)}`));
    const button = make('button', classes, inner);
    button.type = 'button';
    button.setAttribute('aria-label', words.menu);
    const isBack = name === 'backButton';
    if (isBack && Ion.platform === 'ios') inner.append(make('span', 'back-button-text'));
    else button.classList.add('bar-button-icon-only');
    const myClick = (event: Event): void => (isBack ? this.onBackButton(event) : this.onMenuButton(event));
    registerClickListener({ id: this.id, myClick }, button);
    return button;
  }

  /** The arrow stands for the "<" at the beginning. */
  showBackText(): void {
    const { backButton: button, backButtonText } = this;
    if (!button) return;
    const text = backButtonText.replace(/^</, '');
    button.setAttribute('aria-label', text || words.back);
    const label = button.querySelector('.back-button-text');
    if (!label) return;
    label.textContent = text;
    button.querySelector<HTMLElement>('ion-icon')!.style.display = text === backButtonText ? 'none' : '';
  }

  /** Goes back, or leaves that to the screen when it wants to know. */
  onBackButton(event: Event): void {
    endTyping();
    if (this.sendBackButton) this.send('onBackButton', event);
    else if (isInTwoFrames()) goBack(event);
    else Client.mainFrame.history.back(event);
  }

  private onMenuButton(event: Event): void {
    if (this.sendMenuButton) this.send('onMenuButton', event);
    else this.getMenu()?.setVisible(true, true);
  }

  private send(id: string, event: Event): void {
    Client.mainFrame.sendEvents([eventOf(this, id, this.saveEvent(event))]);
  }

  /** The first menu of the screen; while the screen is being built, only this map knows it. */
  getMenu(): IonMenu | undefined {
    const { view } = this;
    const isOurs = (one: unknown): boolean => one instanceof IonMenu && one.view === view;
    return Object.values(Client.eleMap).find(isOurs) as unknown as IonMenu | undefined;
  }
}
publish({ IonNavBar });

/** The design environment's preview of two devices at once: nobody hears of the history there. */
function isInTwoFrames(): boolean {
  try {
    const { frames } = window.top!;
    return [0, 1].every((place) => frames[place]!.location.pathname.includes(previewPage));
  } catch {
    return false; // there are fewer frames, or they belong to others
  }
}
