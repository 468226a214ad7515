import type { IonMenu as Properties } from '../../../shared/widgets/ion/menu.ts';
import type { PropertySet, WidgetDefinition } from '../../runtime/element/element.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { Container } from '../../base/container/container.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { takeEvent } from '../../ui/events.ts';
import { holdFocus } from '../../ui/hold-focus.ts';
import { later, owned } from '../../runtime/element/owned.ts';
import { ownClass } from '../../ui/own-class.ts';
import { pointOf } from '../../runtime/pointer.ts';
import { eventOf } from '../../ui/report.ts';
import { isWidget } from '../../ui/is-widget.ts';
import { make } from '../../ui/make.ts';
import { Ion } from '../platform.ts';
import { registerPointerEvents } from '../pointer.ts';
import { drag, startDrag, type MenuDrag } from './menu-drag.ts';

const properties: PropertyTable<IonMenu, Properties> = {
  className: ownClass('menu-inner'),
  type(menu, type) {
    menu.setType(type);
  },
  animate(menu, on) {
    menu.animate = on;
  },
  visible(menu, visible) {
    menu.show(Boolean(visible));
  },
};

const moveTo = (x: string): string => `translate3d(${x}, 0px, 0px)`;
const slide = 'transform 200ms ease';
/** Milliseconds until what has to be seen moving is in the page. */
const startAfter = 10;

/** The side menu: it comes over the page, or the page moves away from over it. */
export class IonMenu extends Container {
  declare navObj: HTMLElement;
  /** Dims the page and closes the menu. Beside a page that moves it lies in that page. */
  declare backObj: HTMLElement;
  declare type: Properties['type'];
  declare sendOnChange?: boolean;
  declare stopSlide?: () => void;
  /** The last closing, as long as the menu has not opened again. */
  declare closing?: object | undefined;
  declare releaseFocus?: (() => void) | undefined;
  declare drag?: MenuDrag | undefined;

  override build(definition: WidgetDefinition): void {
    definition['className'] ??= '';
    definition['type'] ??= Ion.platform === 'ios' ? 'reveal' : 'overlay';
    const inner = make('div');
    inner.setAttribute('role', 'navigation');
    this.backObj = this.makeBackdrop();
    this.navObj = make('ion-menu', 'has-scrollbar show-menu', inner, this.backObj);
    this.navObj.setAttribute('side', 'left');
    this.navObj.style.display = 'none';
    this.navObj.addEventListener('keydown', (event) => {
      if (event.key === 'Escape' && !event.defaultPrevented && this.releaseFocus)
        this.setVisible(false, true);
    });
    registerPointerEvents(this.navObj, undefined, this);
    this.create(inner, definition);
  }

  private makeBackdrop(): HTMLElement {
    const backdrop = make('ion-backdrop', 'show-backdrop');
    for (const name of ['tappable', 'disable-activated']) backdrop.setAttribute(name, '');
    backdrop.style.opacity = '0.01';
    backdrop.addEventListener('click', () => {
      const { mainFrame: frame } = Client;
      if (!frame.isEditing() && !frame.isClickPrevented(500)) this.setVisible(false, true);
    });
    backdrop.addEventListener('touchmove', (event) => event.preventDefault(), { passive: false });
    owned(this, () => backdrop.remove());
    return backdrop;
  }

  override getRootObject(): HTMLElement {
    return this.navObj;
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }
  override attachEvents(names?: string[]): void {
    this.sendOnChange ||= takeEvent(names, 'onVisibilityChange');
    super.attachEvents(names);
  }

  setType(type: Properties['type']): void {
    this.type = type;
    this.navObj.setAttribute('type', type);
    this.backObj.style.transition = 'opacity 200ms ease';
    if (type === 'reveal') this.backObj.style.zIndex = '100';
    else this.domObj.style.transition = slide;
    this.domObj.style.transform = moveTo(type === 'reveal' || this.visible ? '0px' : '-100%');
  }

  /** The page that moves when the menu lies below it. */
  getPage(): HTMLElement | undefined {
    const { domObj: around } = this.parent;
    return around.querySelector<HTMLElement>('ion-nav') ?? around.querySelector('ion-page') ?? undefined;
  }

  // ---- Opening and closing ----

  /** @param emitChanges tells the server side, which has not asked for it */
  setVisible(visible: boolean, emitChanges = false): void {
    this.updateElement({ visible });
    if (!emitChanges) return;
    const events = this.sendProp('visible');
    if (this.sendOnChange) events.push(eventOf(this, 'onVisibilityChange'));
    // The server side drops what hidden elements report, and a menu that it has not opened is hidden there.
    Client.mainFrame.sendEvents(events.map((event) => ({ ...event, warn: false })));
  }

  show(visible: boolean): void {
    const isChange = visible !== this.visible;
    this.visible = visible;
    this.stopSlide?.();
    this.closing = undefined;
    this.releaseFocus?.();
    this.releaseFocus = undefined;
    if (this.animate === false || this.isExposed()) this.showAtOnce(visible);
    else {
      if (visible) this.display('', 'block');
      this.stopSlide = later(this, startAfter, () => this.slide(visible));
    }
    if (isChange) this.visibilityChanged(visible);
  }

  private display(menu: string, backdrop: string): void {
    this.navObj.style.display = menu;
    this.backObj.style.display = backdrop;
  }

  /** Beside the page, where neither of them moves and nothing is dimmed. */
  private showAtOnce(visible: boolean): void {
    this.display(visible ? '' : 'none', 'none');
    if (this.type === 'overlay') this.domObj.style.transform = moveTo(visible ? '0px' : '-100%');
    else this.movePage(0, '');
  }

  private slide(visible: boolean): void {
    if (this.type === 'overlay') {
      this.domObj.style.transform = moveTo(visible ? '0px' : '-100%');
      this.backObj.style.opacity = visible ? '0.35' : '0.01';
    } else {
      this.movePage(visible ? this.domObj.offsetWidth : 0, slide);
      this.dimPage();
      this.backObj.style.opacity = visible ? '0.26' : '0.01';
    }
    if (visible) this.releaseFocus = owned(this, holdFocus(this.domObj));
    else this.hideAtRest();
  }

  /** However late a slow phone begins to move the page: it would leave a gap behind it if the menu had gone. */
  private hideAtRest(): void {
    const closing = (this.closing = {});
    const moving = this.type === 'overlay' ? this.domObj : this.getPage();
    const moves = moving?.getAnimations().map(({ finished }) => finished) ?? [];
    void Promise.allSettled(moves).then(() => {
      if (this.closing === closing) this.display('none', 'none');
    });
  }

  private movePage(x: number, transition: string): void {
    const page = this.getPage();
    if (page) Object.assign(page.style, { transition, transform: moveTo(`${x}px`) });
  }

  private dimPage(): void {
    const page = this.getPage();
    if (!page || page.contains(this.backObj)) return;
    page.append(this.backObj);
    registerPointerEvents(this.backObj, undefined, this);
    this.backObj.getBoundingClientRect(); // from here on it is seen to dim
  }

  // ---- Pulling it away ----

  /** It stands beside the page and stays there. */
  private isExposed(): boolean {
    const { parent, navObj } = this;
    const isIn = isWidget(parent, 'IonSplitPane') && (parent as { exposed?: boolean }).exposed === true;
    return isIn && navObj.classList.contains('split-pane-side');
  }

  pointerStart(event: Event): void {
    if (this.isExposed() || this.drag?.moves) return; // a second finger changes nothing
    this.drag = startDrag(pointOf(event));
  }
  pointerMove(event: Event): void {
    if (!this.drag) return;
    const { domObj, type } = this;
    const width = domObj.offsetWidth;
    this.drag = drag(this.drag, pointOf(event), width);
    if (!this.drag?.moves) return;
    domObj.classList.add('swiping');
    const { pulled } = this.drag;
    if (type === 'overlay') domObj.style.transform = moveTo(`${-pulled}px`);
    else this.movePage(width - pulled, '');
  }
  pointerEnd(): void {
    const { drag: last } = this;
    this.drag = undefined;
    this.domObj.classList.remove('swiping');
    if (!last?.moves) return;
    Client.mainFrame.preventClick();
    this.setVisible(!last.closes, true);
  }
  pointerOut({ relatedTarget }: MouseEvent): void {
    const to = relatedTarget as Node | null;
    if (!this.navObj.contains(to) && !this.backObj.contains(to)) this.pointerEnd();
  }
}
publish({ IonMenu });
