import { Element, type Parent } from '../runtime/element/element.ts';
import { Client } from '../runtime/namespace.ts';
import { family } from '../ui/family.ts';
import { listen, owned } from '../runtime/element/owned.ts';
import { placeAfter, shiftOf, type Span } from './row-places.ts';

const day = 86_400_000;
/** px from the edge of the scrolling area where it begins to scroll, and how fast: px a frame. */
const edge = 40;
const speed = 8;

/**
 * What may change places with a row, from the top: with row positions only the other rows that have one, not headers and the
 * like.
 */
export function peersOf(list: Element, row: Element): Element[] {
  const children = (list.elements ?? []).filter((child): child is Element => child instanceof Element);
  const rows = children
    .filter((child) => child.getRootObject().getClientRects().length > 0)
    .sort((one, other) => (one.rownum ?? 0) - (other.rownum ?? 0)); // long lists use rows again for other records
  return row.rowPosition === undefined ? rows : rows.filter(({ rowPosition }) => rowPosition !== undefined);
}

/** Lets a row take the place of another, which makes room for it. */
export function takePlace(list: Element, row: Element, other: Element): void {
  const children: Parent[] = list.elements!;
  const [from, to] = [children.indexOf(row), children.indexOf(other)];
  if (from < 0 || to < 0 || from === to) return;
  children.splice(from, 1);
  children.splice(to, 0, row);
  const node = other.getRootObject();
  if (to > from) node.after(row.getRootObject());
  else node.before(row.getRootObject());
}

function scrollerOf(node: HTMLElement): HTMLElement | undefined {
  for (let at: HTMLElement | null = node; at; at = at.parentElement) {
    if (at.scrollHeight > at.clientHeight && /auto|scroll/.test(getComputedStyle(at).overflowY)) return at;
  }
  return undefined;
}

/** The row that is on its way to another place; there is one at a time in the page. */
export class RowDrag {
  static current: RowDrag | undefined;

  private readonly list: HTMLElement;
  private readonly row: Element;
  private readonly rows: Element[];
  private readonly spans: Span[];
  private readonly from: number;
  private to: number;
  private readonly startY: number;
  private y: number;
  private readonly scroller: HTMLElement | undefined;
  private frame: number | undefined;
  private readonly dropped: (taken: Element) => void;
  private readonly releases: (() => void)[];

  /** @param dropped is told whose place the row takes */
  constructor(sorter: Element, { pointerId, clientY }: PointerEvent, dropped: (taken: Element) => void) {
    const row = sorter.parent as Element;
    const list = row.parent as Element;
    RowDrag.current?.end();
    RowDrag.current = this;
    this.row = row;
    this.rows = peersOf(list, row);
    this.from = this.to = this.rows.indexOf(row);
    this.list = row.getRootObject().parentElement!;
    this.scroller = scrollerOf(this.list);
    this.startY = clientY - this.listTop();
    this.y = clientY;
    const spanOf = (one: Element): Span => {
      const { top, height } = one.getRootObject().getBoundingClientRect();
      return { top: top - this.listTop(), height };
    };
    this.spans = this.rows.map(spanOf);
    this.dropped = dropped;
    const on = (
      type: 'pointermove' | 'pointerup' | 'pointercancel',
      listener: (event: PointerEvent) => void,
    ) => listen(sorter, window, type, (event) => event.pointerId === pointerId && listener(event));
    this.releases = [
      owned(sorter, () => this.end()), // also when its row or the list goes
      on('pointermove', (event) => this.move(event.clientY)),
      on('pointerup', () => this.drop()),
      on('pointercancel', () => this.end()),
    ];
    row.getRootObject().classList.add('list-row-dragged');
    Client.mainFrame.preventClick(day); // until the end, whenever that is
    family.haptic('>m');
    family.haptic('gestureSelection', 'start');
    this.frame = requestAnimationFrame(() => this.scroll());
  }

  /** Where the list's content begins. */
  private listTop(): number {
    return this.list.getBoundingClientRect().top - this.list.scrollTop;
  }

  private move(y: number): void {
    this.y = y;
    const { rows, spans, from } = this;
    const offset = y - this.listTop() - this.startY;
    const to = placeAfter(spans, from, offset);
    if (to !== this.to) family.haptic('gestureSelection', 'changed');
    this.to = to;
    for (const [place, one] of rows.entries()) {
      const { style } = one.getRootObject();
      const shift = place === from ? offset : shiftOf(spans, from, to, place);
      style.transition = place === from ? '' : 'transform 150ms';
      style.transform = shift ? `translateY(${shift}px)` : '';
    }
  }

  /** Near its upper or lower edge the list goes on. */
  private scroll(): void {
    this.frame = requestAnimationFrame(() => this.scroll());
    const { scroller, y } = this;
    if (!scroller) return;
    const { top, bottom } = scroller.getBoundingClientRect();
    const before = scroller.scrollTop;
    if (y < top + edge) scroller.scrollTop -= speed;
    else if (y > bottom - edge) scroller.scrollTop += speed;
    if (scroller.scrollTop !== before) this.move(y);
  }

  private drop(): void {
    const { rows, from, to } = this;
    this.end();
    if (to !== from) this.dropped(rows[to]!);
  }

  /** Puts everything back to where it was, and lets clicks through again. */
  end(): void {
    if (RowDrag.current !== this) return;
    RowDrag.current = undefined;
    for (const release of this.releases) release();
    cancelAnimationFrame(this.frame!);
    for (const one of this.rows) Object.assign(one.getRootObject().style, { transition: '', transform: '' });
    this.row.getRootObject().classList.remove('list-row-dragged');
    Client.mainFrame.preventClick();
    family.haptic('gestureSelection', 'end');
    family.haptic('>m');
  }
}
