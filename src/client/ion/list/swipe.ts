import type { IonSwipe as Properties, SwipeCommand } from '../../../shared/widgets/ion/list.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../../runtime/element/element.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { takeEvent } from '../../ui/events.ts';
import { eventOf } from '../../ui/report.ts';
import { getIconClass } from '../icons.ts';
import { isWidget } from '../../ui/is-widget.ts';
import { kept } from '../kept.ts';
import { make } from '../../ui/make.ts';
import { Ion } from '../platform.ts';
import { registerClickListener } from '../press.ts';
import { classesOf, defaultClass, isDeclaration, readCommand, type Command } from './commands.ts';
import type { SwipeSide } from './slide.ts';

/** The row beside which a group stands. */
interface Row extends Element {
  sliding?: { refresh(): void };
  openSwipeMenu(open: boolean, side?: SwipeSide): void;
  offerCommands(groups: IonSwipe[]): void;
}

const properties: PropertyTable<IonSwipe, Properties> = {
  side(group, side) {
    group.side = side;
    group.domObj.setAttribute('side', side ?? '');
  },
  ...kept('autoClose', 'longPress'),
  iconPosition(group, position) {
    group.iconPosition = position;
    group.domObj.toggleAttribute('icon-left', position === 'left');
    group.forgetButtons();
  },
  commands(group, given) {
    const list = (typeof given === 'string' && given ? JSON.parse(given) : given) as SwipeCommand[] | '';
    if (!list) return;
    group.options = list.map(readCommand);
    group.forgetButtons();
  },
};

/** Commands on one side of a list's row. Their buttons are made when the row first uncovers them. */
export class IonSwipe extends Element {
  declare side: Properties['side'];
  declare autoClose: boolean;
  declare longPress: boolean;
  declare iconPosition?: Properties['iconPosition'];
  declare options: Command[];
  /** px of all buttons together; unset until they are made. */
  declare swipeWidth?: number | undefined;
  declare sendSelected?: boolean;
  /** Stands in the row for those who can't slide it, and offers the same commands, as long as there are some. */
  declare moreObj?: HTMLButtonElement | undefined;

  override build(definition: WidgetDefinition): void {
    const longPress = Ion.platform === 'md';
    Object.assign(this, { side: 'right', autoClose: true, longPress, options: [] });
    this.create(make('ion-item-options'), definition);
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
    if (this.isAt('left') || this.isAt('right')) {
      this.moreObj ??= this.drawMore();
      this.moreObj.ariaLabel = this.options.map(({ text }) => text).join(', ');
    } else {
      this.moreObj?.remove();
      this.moreObj = undefined;
    }
    (this.parent as Row).sliding?.refresh();
  }
  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    this.moreObj?.remove();
    super.close(firstLevel, triggerAnimation);
  }

  private drawMore(): HTMLButtonElement {
    const button = make('button', 'item-more', make('ion-icon', getIconClass('more')));
    button.type = 'button';
    button.setAttribute('aria-haspopup', 'dialog');
    button.addEventListener('click', (event) => {
      event.stopPropagation(); // it is no click on the row
      (this.parent as Row).offerCommands([this]);
    });
    this.domObj.after(button);
    return button;
  }

  override attachEvents(names?: string[]): void {
    this.sendSelected = takeEvent(names, 'onSwipeSelected');
  }

  /** Has commands to uncover on that side. */
  isAt(side: SwipeSide): boolean {
    return this.visible !== false && this.side === side && this.options.length > 0;
  }
  /** A long press on the row offers the commands. */
  isOffered(): boolean {
    return this.longPress && this.visible !== false && this.options.length > 0;
  }
  hasDefault(): boolean {
    return this.options.some(
      ({ style }) => !isDeclaration(style) && classesOf(style as string).includes(defaultClass),
    );
  }

  forgetButtons(): void {
    this.swipeWidth = undefined;
    this.domObj.replaceChildren();
  }

  /** Makes the buttons if need be; they must show by then. */
  calcSwipeWidth(): number {
    if (this.swipeWidth !== undefined) return this.swipeWidth;
    const buttons = this.options.map((command) => this.drawButton(command));
    this.domObj.replaceChildren(...buttons);
    this.swipeWidth = buttons.reduce((sum, button) => sum + button.offsetWidth, 0);
    return this.swipeWidth;
  }

  private drawButton({ icon, text, code, style }: Command): HTMLButtonElement {
    const isIconOnly = this.iconPosition === 'only';
    const inner = make('span', 'button-inner');
    if (icon) inner.append(make('ion-icon', getIconClass(icon)));
    if (!isIconOnly) inner.append(text);
    const classes = `disable-hover button button-icon-left${isIconOnly ? ' button-icon-only' : ''}`;
    const button = make('button', classes, inner);
    button.type = 'button';
    button.value = String(code ?? '');
    if (isIconOnly) button.ariaLabel = text;
    if (typeof style !== 'string') Object.assign(button.style, style);
    else if (isDeclaration(style)) button.style.cssText = style;
    else button.classList.add(...classesOf(style));
    registerClickListener(this, button);
    return button;
  }

  myClick(_event: Event, button: HTMLElement): void {
    this.choose(button as HTMLButtonElement);
  }
  /** What a long slide does. */
  chooseDefault(): void {
    this.choose(this.domObj.querySelector<HTMLButtonElement>(`.${defaultClass}`));
  }
  private choose(button: HTMLButtonElement | null): void {
    if (this.sendSelected) this.tell(button?.value || undefined);
    if (this.autoClose && isWidget(this.parent, 'IonItem')) (this.parent as Row).openSwipeMenu(false);
  }
  tell(code: unknown): void {
    Client.mainFrame.sendEvents([eventOf(this, 'onSwipeSelected', code)]);
  }

  /** Called by the server side: uncovers the commands, or covers them again. */
  show(open: boolean): void {
    if (!isWidget(this.parent, 'IonItem')) return;
    if (!open) (this.parent as Row).openSwipeMenu(false);
    else if (this.isAt('left') || this.isAt('right'))
      (this.parent as Row).openSwipeMenu(true, this.side as SwipeSide);
  }
}
publish({ IonSwipe });
