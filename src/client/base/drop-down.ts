import type { Element, WidgetDefinition } from '../runtime/element/element.ts';
import { tween } from '../runtime/animation/tween.ts';
import { Client } from '../runtime/namespace.ts';
import { addLook } from '../ui/look.ts';
import type { Option } from '../ui/options.ts';
import { owned } from '../runtime/element/owned.ts';
import { MenuItem } from './menu-item.ts';
import { MenuList } from './menu-list.ts';

/** An option as the list shows it: so many letters of its name stand out. */
export interface Entry {
  option: Option;
  start: number;
  length: number;
}

/** What the widget above the list decides. */
export interface DropDownOwner extends Element {
  rowClass?: string;
  rowStyle?: unknown;
  /** The user presses an entry; nothing when he presses between them. */
  onEntryClick(option: Option | undefined, event: MouseEvent): void;
  /** The user presses anywhere while the list shows. */
  comboAutoHide(event: Event): void;
}

const duration = 300;
const marked = 'element-autocomplete-attvalue';

/** The list of options below a field. The field keeps the focus. */
export class DropDown {
  state: 'closed' | 'open' | 'closing' = 'closed';
  entries: readonly Entry[] = [];
  /** The entry that the enter key takes; -1 when there is none. */
  marked = -1;
  readonly menu: MenuList;
  private readonly owner: DropDownOwner;
  private fullHeight = 0;
  private stopAnimation: (() => void) | undefined;

  constructor(owner: DropDownOwner) {
    this.owner = owner;
    const view = owner.view.getRootView();
    const definition: WidgetDefinition = { id: `${owner.id}-list`, className: 'element-autocomplete-dialog' };
    this.menu = new MenuList(definition, view, view);
    const { domObj } = this.menu;
    domObj.setAttribute('role', 'listbox');
    domObj.addEventListener('mousedown', (event) => event.preventDefault()); // it would take the focus
    this.menu.changeCallback = (event) => {
      const place = this.nodes().findIndex((node) => node.contains(event.target as Node));
      this.hide();
      owner.onEntryClick(this.entries[place]?.option, event);
    };
    owned(owner, () => {
      this.stopAnimation?.();
      this.menu.close();
    });
  }

  private nodes(): HTMLElement[] {
    return (this.menu.elements ?? []).map(({ domObj }) => domObj);
  }

  /** Shows these entries, or puts them in the place of those that show. */
  open(entries: readonly Entry[], markedPlace: number): void {
    const { menu, owner } = this;
    const { domObj } = menu;
    const before = this.state === 'closed' ? 0 : domObj.offsetHeight;
    this.hide();
    this.state = 'open';
    this.entries = entries;
    for (const entry of menu.elements ?? []) entry.close();
    domObj.replaceChildren();
    menu.elements = entries.map((entry, place) => this.draw(entry, place));
    domObj.style.width = `${owner.domObj.offsetWidth}px`;
    menu.show(owner.id);
    menu.dialog!.autoClose = (event) => owner.comboAutoHide(event);
    menu.dialog!.domObj.style.visibility = entries.length ? '' : 'hidden';
    this.marked = -1;
    this.mark(markedPlace);
    const { height } = domObj.style;
    this.fullHeight = domObj.offsetHeight;
    this.animate(before, this.fullHeight, () => void (domObj.style.height = height));
  }

  private draw({ option, start, length }: Entry, place: number): MenuItem {
    const { n: caption, d: detail, src: image, s: look } = option;
    const { menu, owner } = this;
    const definition = { id: `${menu.id}-${place}`, caption, detail, image, hlpos: start, hllen: length };
    const item = new MenuItem(definition, menu, menu.view);
    const { domObj } = item;
    domObj.setAttribute('role', 'option');
    if (owner.rowClass) addLook(domObj, owner.rowClass);
    if (owner.rowStyle) item.updateElement({ style: owner.rowStyle });
    if (look) addLook(domObj, look);
    if (Client.mainFrame.device.isMobile) domObj.classList.add('element-autocomplete-mobile-row');
    return item;
  }

  /** Marks another entry, the nearest one if there is none at that place, and brings it into view. */
  mark(place: number): void {
    const nodes = this.nodes();
    const next = Math.min(place, nodes.length - 1);
    nodes[this.marked]?.classList.remove(marked);
    nodes[this.marked]?.removeAttribute('aria-selected');
    this.marked = next;
    const node = nodes[next];
    if (!node) return;
    node.classList.add(marked);
    node.setAttribute('aria-selected', 'true');
    const { domObj } = this.menu;
    const top = node.getBoundingClientRect().top - domObj.getBoundingClientRect().top;
    const below = top + node.offsetHeight - domObj.clientHeight;
    if (below > 0) domObj.scrollTop += below;
    if (top < 0) domObj.scrollTop += top;
  }

  /** Lets the list shrink away. */
  close(done: () => void): void {
    if (this.state !== 'open') return;
    this.state = 'closing';
    this.animate(this.menu.domObj.offsetHeight, 0, () => {
      this.hide();
      done();
    });
  }

  /** Takes the list away at once. */
  hide(): void {
    this.stopAnimation?.();
    this.state = 'closed';
    this.menu.hide();
  }

  private setHeight(height: number): void {
    const { domObj, dialog } = this.menu;
    domObj.style.height = `${height}px`;
    // Above its field, the list grows upwards.
    const isAbove = dialog?.opt.ref?.whiskerPosition === 'bottom';
    if (isAbove) dialog.domObj.style.transform = `translateY(${this.fullHeight - height}px)`;
  }

  private animate(from: number, to: number, done: () => void): void {
    const { style } = this.menu.domObj;
    const finish = (): void => {
      style.overflow = '';
      this.stopAnimation = undefined;
    };
    this.stopAnimation?.();
    style.overflow = 'hidden';
    this.setHeight(from);
    const stop = tween({
      from,
      to,
      duration,
      easing: 'easeOutQuart',
      step: (height) => this.setHeight(height),
      done: () => {
        finish();
        done();
      },
    });
    this.stopAnimation = () => {
      stop();
      finish();
    };
  }
}
