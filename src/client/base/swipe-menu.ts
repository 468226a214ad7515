import type { SwipeCommand, SwipeMenu as Properties } from '../../shared/widgets/base/swipe-menu.ts';
import type { PlayedAnimation } from '../../shared/wire/animation.ts';
import { ClientAnimation } from '../runtime/animation/engine.ts';
import type { Element, PropertySet, WidgetDefinition } from '../runtime/element/element.ts';
import type { GestureEvent } from '../runtime/element/events.ts';
import { findElemPos } from '../runtime/lookups.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { keepInPlace } from '../runtime/pointer.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { takeEvent } from '../ui/events.ts';
import { drawIcon } from '../ui/icon-source.ts';
import { isGiven } from '../ui/is-given.ts';
import { addLook } from '../ui/look.ts';
import { ownClass } from '../ui/own-class.ts';
import { later, listen, owned } from '../runtime/element/owned.ts';
import { actAsButton } from '../ui/reach.ts';
import { changeOf, eventOf } from '../ui/report.ts';
import { Container } from './container/container.ts';
import {
  isLeftSwipe,
  offsetAt,
  opensMenu,
  readSlide,
  slide,
  slideTime,
  staysOpen,
  type Drag,
  type Slide,
} from './swipe-slide.ts';

const properties: PropertyTable<SwipeMenu, Properties> = {
  className: ownClass('swipe-menu'),
  commands(menu, commands) {
    menu.commands = commands ?? [];
    menu.createSwipeMenu(menu.commands);
  },
  default(menu, name) {
    menu.defaultName = name;
    menu.listenToSwipes();
  },
  swipeMenuOpen(menu, opens) {
    if (!menu.isBuilt || Boolean(opens) === menu.swipeMenuOpen) return;
    if (opens && menu.visible !== false) menu.open('OPENED');
    else if (!opens) menu.closeSwipeMenu('nobody');
  },
  visible(menu, visible) {
    menu.visible = visible;
    if (!visible && menu.isBuilt) menu.closeSwipeMenu('server');
  },
};

/** The menu that shows, or is just going. There is one at a time in the page. */
let shown: SwipeMenu | undefined;

const openMenu = (): SwipeMenu | undefined =>
  shown?.swipeMenuOpen && shown.domObj.isConnected ? shown : undefined;

/** The first part of a command that is there, of all the names it may have. */
const partOf = (command: SwipeCommand, ...names: string[]): unknown =>
  names.map((name) => command[name]).find(isGiven);

const valueOf = (command: SwipeCommand): unknown => partOf(command, 'v', 'code', 'cmd');
const nameOf = (command: SwipeCommand): unknown => partOf(command, 'n', 'name', 'label');

/** A row of commands behind a list row, which the user drags to the left to reach them. */
export class SwipeMenu extends Container {
  static readonly statusMap = { OPENING: 1, OPENED: 2, CLOSING: 3, CLOSED: 4 } as const;

  declare commands: readonly SwipeCommand[];
  declare defaultName?: string;
  declare swipeStatus: 1 | 2 | 3 | 4;
  declare swipeMenuOpen: boolean;
  declare swipeSelectedEvent?: boolean;
  declare lastSelection?: number;
  /** False while the definition is applied: it can't open the menu yet. */
  declare isBuilt?: boolean;
  declare hearsSwipes?: boolean;
  declare motion?: ClientAnimation;
  /** Ends what goes on while the menu shows. */
  declare releasesOfShow?: (() => void)[] | undefined;

  override build(definition: WidgetDefinition): void {
    this.commands = [];
    this.swipeMenuOpen = false;
    this.swipeStatus = SwipeMenu.statusMap.CLOSED;
    definition['className'] ??= '';
    super.build(definition);
    this.domObj.remove();
    this.isBuilt = true;
  }

  /** The row that moves. */
  private get item(): Element {
    return this.parent as Element;
  }
  private get row(): HTMLElement {
    return this.item.getRootObject();
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }

  override attachEvents(names?: string[]): void {
    this.swipeSelectedEvent = takeEvent(names, 'onSwipeSelected');
    const manager = Client.mainFrame.getHammerManager();
    if (!manager.get('pan')) manager.add('Pan', { event: 'pan' });
    this.row.style.touchAction = 'pan-y pinch-zoom'; // the browser scrolls the list, the row's own way is ours
    this.hear('panmove', (event) => this.panOnItem(event));
    this.hear('panend', (event) => this.panendOnItem(event.deltaX));
    this.hear('pancancel', () => this.panendOnItem(0));
    if (!this.row.hasAttribute('tabindex')) this.row.tabIndex = 0;
    this.row.setAttribute('aria-keyshortcuts', 'ArrowLeft');
    listen(this, this.row, 'keydown', (event) => this.onRowKey(event));
    listen(this, this.row, 'dragstart', keepInPlace);
    super.attachEvents(names);
  }

  /** Listens to a gesture that concerns the row; a mouse may leave it on the way. */
  private hear(name: string, listener: (event: GestureEvent & Drag) => void): void {
    const manager = Client.mainFrame.getHammerManager();
    const onGesture = (event: GestureEvent): void => {
      if (this.row.contains(event.target) || shown === this) listener(event as GestureEvent & Drag);
    };
    manager.on(name, onGesture);
    owned(this, () => manager.off(name, onGesture));
  }

  /** A quick swipe over the row stands for the default command. */
  listenToSwipes(): void {
    if (this.hearsSwipes) return;
    this.hearsSwipes = true;
    const manager = Client.mainFrame.getHammerManager();
    if (!manager.get('swipe')) manager.add('Swipe', { event: 'swipe' });
    this.hear('swipe', (event) => {
      const command = this.commands.find((known) => nameOf(known) === this.defaultName);
      if (command && isLeftSwipe(event) && this.visible !== false) this.select(command);
    });
  }

  // ---- The commands ----

  createSwipeMenu(commands: readonly SwipeCommand[]): void {
    this.domObj.replaceChildren(...commands.map((command) => this.drawCommand(command)));
  }

  private drawCommand(command: SwipeCommand): HTMLElement {
    const node = document.createElement('div');
    node.className = 'swipe-menu-item';
    actAsButton(node);
    const icon = partOf(command, 'src', 'img', 'icon');
    if (icon) node.append(drawIcon(String(icon), 'swipe-menu-img'));
    const name = nameOf(command);
    if (name !== undefined) {
      const label = document.createElement('span');
      label.className = 'swipe-menu-item-value';
      label.textContent = String(name);
      node.append(label);
      node.setAttribute('aria-label', String(name)); // some looks show the icon only
    }
    const look = partOf(command, 's', 'style', 'class', 'cls', 'className');
    if (typeof look === 'object') Object.assign(node.style, look);
    else if (look) addLook(node, String(look));
    node.addEventListener('click', (event) => {
      event.stopPropagation(); // or the row would take it for its own
      this.select(command);
    });
    return node;
  }

  private select(command: SwipeCommand): void {
    if (!this.swipeSelectedEvent) return;
    const now = Date.now();
    if (now - (this.lastSelection ?? 0) < 250) return;
    this.lastSelection = now;
    Client.mainFrame.sendEvents([eventOf(this, 'onSwipeSelected', valueOf(command))]);
    this.closeSwipeMenu();
  }

  // ---- The keyboard: an arrow key goes the finger's way ----

  private onRowKey(event: KeyboardEvent): void {
    const isMeant = event.key === 'ArrowLeft' && event.target === this.row && !event.defaultPrevented;
    const [first] = this.domObj.children;
    if (!isMeant || !first || this.visible === false || this.swipeStatus !== SwipeMenu.statusMap.CLOSED)
      return;
    event.preventDefault();
    this.openForUser('OPENED');
    this.uncoverSwipeMenu();
    (first as HTMLElement).focus({ preventScroll: true });
  }
  private onMenuKey({ key }: KeyboardEvent): void {
    if (key === 'ArrowRight' || key === 'Escape') this.closeSwipeMenu();
  }

  // ---- The drag ----

  panOnItem(drag: Drag & { srcEvent?: Event }): void {
    const { OPENING, CLOSED } = SwipeMenu.statusMap;
    if (this.visible === false || Client.mainFrame.isClickPrevented()) return;
    if (this.swipeStatus === CLOSED && !openMenu() && opensMenu(drag)) {
      this.openForUser('OPENING');
    }
    if (this.swipeStatus !== OPENING) return;
    this.row.style.transform = `translate3d(${offsetAt(drag.deltaX, this.domObj.offsetWidth)}px, 0px, 0px)`;
    if (drag.srcEvent?.cancelable) drag.srcEvent.preventDefault();
  }

  /** The finger lifts, or leaves the list. */
  panendOnItem(deltaX: number): void {
    if (this.swipeStatus !== SwipeMenu.statusMap.OPENING) return;
    Client.mainFrame.preventClick();
    if (staysOpen(deltaX, this.domObj.offsetWidth)) this.uncoverSwipeMenu();
    else this.closeSwipeMenu('all', this.offset());
  }

  /** Lets the row slide to where all commands show. */
  uncoverSwipeMenu(): void {
    this.swipeStatus = SwipeMenu.statusMap.OPENED;
    this.slide(this.offset(), -this.domObj.offsetWidth);
  }

  /** How far the row stands from its place. */
  private offset(): number {
    const { transform } = getComputedStyle(this.row);
    return transform && transform !== 'none' ? new DOMMatrix(transform).m41 : 0;
  }

  /** Moves the row here and on the session's other clients; without a start each begins where its row stands. */
  private slide(start: number | undefined, end: number): void {
    this.play(slide(start ?? this.offset(), end));
    const { id: targetId } = this.item;
    const content: Slide = { ...slide(start, end), start: start ?? null, end, clid: Client.id, targetId };
    Client.mainFrame.sendEvents([{ ...eventOf(this, 'animateSwipeMenu', content), bc: true }]);
  }

  private play(animation: PlayedAnimation): void {
    this.motion?.stop();
    this.motion = new ClientAnimation({ ...animation, endcallback() {} }, this.item);
    this.motion.play();
  }

  /** Repeats what another client has done with the row. */
  animateSwipeMenu(content: Slide): void {
    if (content.clid === Client.id || (content.targetId ?? this.item.id) !== this.item.id) return;
    if (content.start === 0 && content.end === 0) return;
    const animation = readSlide(content, this.offset());
    if (animation) this.play(animation);
  }

  // ---- Open and closed ----

  open(status: 'OPENING' | 'OPENED'): void {
    openMenu()?.closeSwipeMenu();
    shown?.finish();
    shown = this;
    this.swipeMenuOpen = true;
    this.swipeStatus = SwipeMenu.statusMap[status];
    this.show();
  }

  private openForUser(status: 'OPENING' | 'OPENED'): void {
    this.open(status);
    Client.mainFrame.sendEvents([changeOf(this, 'swipeMenuOpen', true)]);
  }

  /** Puts the commands behind the row. */
  private show(): void {
    const { domObj, row } = this;
    const list = row.parentElement!;
    const { position } = list.style;
    if (getComputedStyle(list).position === 'static') list.style.position = 'relative';
    row.before(domObj);
    const { top, bottom, right } = findElemPos(row, list, true);
    const left = right - this.offset() - domObj.offsetWidth - list.clientLeft;
    Object.assign(domObj.style, {
      top: `${top - list.clientTop}px`,
      left: `${left}px`,
      height: `${bottom - top}px`,
    });
    const capture = { capture: true, passive: false };
    const onPress = (event: Event): void => this.onTouch(event);
    this.releasesOfShow = [
      listen(this, document.body, 'touchstart', onPress, capture),
      listen(this, document.body, 'mousedown', onPress, capture),
      listen(
        this,
        document,
        'scroll',
        ({ target }) => {
          if ((target as Node).contains(row)) this.closeSwipeMenu();
        },
        capture,
      ),
      listen(this, list, 'mouseleave', () => this.panendOnItem(-Infinity)),
      listen(this, domObj, 'keydown', (event) => this.onMenuKey(event)),
      () => domObj.remove(),
      () => void (list.style.position = position),
      () => void (row.style.transform = ''),
    ];
  }

  /** A press outside closes the menu, and does nothing else. */
  private onTouch(event: Event): void {
    if (this.domObj.contains(event.target as Node)) return;
    event.preventDefault();
    event.stopPropagation();
    this.closeSwipeMenu();
    const { mainFrame } = Client;
    window.addEventListener('pointerup', () => mainFrame.preventClick(), { capture: true, once: true });
  }

  /**
   * @param told who is told: the server side knows what it has asked for, and the other clients what it tells them
   * @param start where a finger has left the row
   */
  closeSwipeMenu(told: 'all' | 'server' | 'nobody' = 'all', start?: number): void {
    if (!this.swipeMenuOpen) return;
    this.swipeMenuOpen = false;
    this.swipeStatus = SwipeMenu.statusMap.CLOSING;
    Client.mainFrame.preventClick();
    if (this.domObj.contains(document.activeElement)) this.row.focus({ preventScroll: true });
    const from = this.offset();
    if (told === 'all') this.slide(start, 0);
    else if (from) this.play(slide(from, 0));
    if (told !== 'nobody') Client.mainFrame.sendEvents([changeOf(this, 'swipeMenuOpen', false)]);
    this.releasesOfShow?.push(later(this, from ? slideTime : 0, () => this.finish()));
  }

  /** The row is back in its place. */
  finish(): void {
    if (shown === this) shown = undefined;
    this.motion?.stop();
    for (const release of this.releasesOfShow?.splice(0) ?? []) release();
    this.swipeStatus = SwipeMenu.statusMap.CLOSED;
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    this.finish();
    super.close(firstLevel, triggerAnimation);
  }
}
publish({ SwipeMenu });
