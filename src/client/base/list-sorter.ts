import type { ListSorter as Properties, Reordering } from '../../shared/widgets/base/list-sorter.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { family } from '../ui/family.ts';
import { drawIcon } from '../ui/icon-source.ts';
import { later, listen } from '../runtime/element/owned.ts';
import { eventOf } from '../ui/report.ts';
import { peersOf, RowDrag, takePlace } from './row-drag.ts';

const properties: PropertyTable<ListSorter, Properties> = {
  src(sorter, source) {
    if (source) sorter.showHandle(source);
  },
  className(sorter, names) {
    sorter.ownClasses = names;
    sorter.writeClasses();
  },
  showIcon(sorter, shows, set) {
    sorter.showIcon = shows;
    set['visible'] = shows && set['visible'] !== false;
    if (!shows) sorter.listenToRow();
  },
  visible(sorter, visible, set) {
    if (!visible || sorter.showIcon !== false) set['visible'] = visible;
  },
};

/** Lists whose rows are dragged without a handle. */
const handleless = new WeakSet<Element>();

/** The browser must not scroll while a row is dragged, and looks beforehand whether somebody may want that. */
function holdScrolling(list: Element): void {
  if (handleless.has(list)) return;
  handleless.add(list);
  const onMove = (event: TouchEvent): void => {
    if (RowDrag.current) event.preventDefault();
  };
  listen(list, list.domObj, 'touchmove', onMove, { passive: false });
}

/** How long a row without a handle is held before it moves, and how far the finger may go meanwhile. */
const holdTime = 300;
const tolerance = 10;

const mayDrag = ({ button, isPrimary }: PointerEvent): boolean =>
  !button && isPrimary && Client.clientRole !== 'ro';

/** The handle with which the user moves a row of a list to another place. */
export class ListSorter extends Element {
  declare showIcon?: boolean;
  declare iconClasses: string;
  declare ownClasses?: string;
  declare stopListening?: () => void;

  override build(definition: WidgetDefinition): void {
    const { src } = definition;
    delete definition['src'];
    const usual = family.iconClass('reorder') ? 'ion:reorder' : 'svg:icon-listsorter';
    this.showHandle(String(src || usual));
    this.create(this.domObj, definition);
  }

  /** The row, and the box whose child it is. */
  private get row(): Element {
    return this.parent as Element;
  }
  private get list(): Element {
    return this.row.parent as Element;
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }

  /** Draws the icon; a node of another kind takes the place of the old one. */
  showHandle(source: string): void {
    const icon = drawIcon(source) as HTMLElement;
    const { domObj: old } = this;
    this.iconClasses = icon.getAttribute('class') ?? '';
    icon.removeAttribute('aria-hidden');
    if (old?.localName === icon.localName) {
      old.replaceChildren(...icon.childNodes);
      if (icon instanceof HTMLImageElement) (old as HTMLImageElement).src = icon.src;
    } else {
      for (const { name, value } of old?.attributes ?? []) if (name !== 'src') icon.setAttribute(name, value);
      icon.setAttribute('draggable', 'false');
      icon.setAttribute('tabindex', '0');
      icon.setAttribute('role', 'button');
      icon.setAttribute('aria-labelledby', this.row.id);
      icon.addEventListener('touchstart', (event) => event.stopPropagation(), { passive: true }); // no swipe of pages
      icon.addEventListener('pointerdown', (event) => this.onPress(event));
      icon.addEventListener('keydown', (event) => this.onKeyDown(event));
      this.domObj = icon;
      old?.replaceWith(icon);
    }
    this.writeClasses();
  }

  writeClasses(): void {
    const names = ['listhandle', this.iconClasses, this.ownClasses].filter(Boolean);
    this.domObj.setAttribute('class', names.join(' ')); // an svg node has no text as its class name
  }

  /** Without a handle, the row itself is held for a moment and then dragged. */
  listenToRow(): void {
    const { list } = this;
    holdScrolling(list);
    this.stopListening ??= listen(this, list.domObj, 'pointerdown', (event) => {
      const isHere = this.row.getRootObject().contains(event.target as Node);
      if (isHere && this.showIcon === false && mayDrag(event)) this.awaitHold(event);
    });
  }

  private awaitHold(event: PointerEvent): void {
    const { clientX, clientY } = event;
    const stops = [
      later(this, holdTime, () => {
        giveUp();
        this.drag(event);
      }),
      listen(this, window, 'pointermove', (moved) => {
        if (Math.hypot(moved.clientX - clientX, moved.clientY - clientY) > tolerance) giveUp();
      }),
      listen(this, window, 'pointerup', () => giveUp()),
      listen(this, window, 'pointercancel', () => giveUp()),
    ];
    const giveUp = (): void => stops.forEach((stop) => stop());
  }

  private onPress(event: PointerEvent): void {
    if (!mayDrag(event)) return;
    event.preventDefault();
    this.drag(event);
  }

  private drag(event: PointerEvent): void {
    new RowDrag(this, event, (taken) => this.moveTo(taken));
  }

  /** The arrow keys move the row by one place. */
  private onKeyDown(event: KeyboardEvent): void {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    if (!step || event.target !== this.domObj || Client.clientRole === 'ro') return;
    event.preventDefault();
    event.stopPropagation();
    const rows = peersOf(this.list, this.row);
    const taken = rows[rows.indexOf(this.row) + step];
    if (!taken) return;
    this.moveTo(taken);
    this.domObj.focus();
  }

  /** Moves the row to the place of another, and tells everybody. */
  private moveTo(taken: Element): void {
    const { row, list } = this;
    const positionOf = (one: Element): number => one.rowPosition ?? one.rownum ?? list.elements!.indexOf(one);
    const content: Reordering = {
      newIndex: positionOf(taken),
      originalIndex: positionOf(row),
      nextElementID: taken.id,
      clid: Client.id,
    };
    takePlace(list, row, taken);
    Client.mainFrame.sendEvents([{ ...eventOf(this, 'onReorder', content), bc: true }]);
  }

  /** Another client has moved the row. */
  onReorder({ clid, nextElementID }: Reordering): void {
    if (clid === Client.id) return;
    const taken = this.list.elements?.find(({ id }) => id === nextElementID);
    if (taken instanceof Element) takePlace(this.list, this.row, taken);
  }

  /** Ends the drag that is under way in the list. */
  cancel(): void {
    RowDrag.current?.end();
    Client.mainFrame.preventClick();
  }
}
publish({ ListSorter });
