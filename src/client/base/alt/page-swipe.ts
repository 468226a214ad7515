/*
 * Turns pan gestures and arrow keys on a container into page changes. At panstart a gesture is
 * either turned down or accepted; an accepted one selects the next page at once for parallax and
 * zoomout, and otherwise creates a PageDrag that takes the moves, is released at the end and
 * reports the new page once its transitions have settled. The container's endChange slot ties
 * changes together: a new PageDrag first ends whatever change is registered there, then puts its
 * own end in that place.
 */
import type { Parent, Element } from '../../runtime/element/element.ts';
import type { GestureEvent } from '../../runtime/element/events.ts';
import { Client } from '../../runtime/namespace.ts';
import { owned } from '../../runtime/element/owned.ts';
import { keepInPlace } from '../../runtime/pointer.ts';
import { changeOf, eventOf } from '../../ui/report.ts';
import type { AltContainer } from './alt-container.ts';
import { clip, keep, layOver, type Layer } from './layers.ts';
import { changeType, moveTo } from './page-animation.ts';
import { offsetAt, turnsPage, type Drag } from './page-drag.ts';
import { hideWidget, showWidget, singleWidget } from './pages.ts';

/** Lets the user change pages with a finger: they follow it, or change at the first move. */

type Axis = 'x' | 'y';

interface PanEvent extends GestureEvent {
  /** Px from where the gesture began. */
  deltaX: number;
  deltaY: number;
}

export function followSwipes(container: AltContainer): void {
  const { animations, domObj } = container;
  const animation = animations?.find(({ trigger }) => trigger === 'swipe');
  // The mark set below makes a second call for the same node return here, so its listeners are not
  // added twice.
  if (!animation || domObj.dataset['swipe']) return;
  // An animation without a side to come from counts as horizontal.
  const axis: Axis = animation.from === 'top' || animation.from === 'bottom' ? 'y' : 'x';
  const isFlick = ['parallax', 'zoomout'].includes(changeType(animation));
  domObj.dataset['swipe'] = axis;
  domObj.addEventListener('dragstart', keepInPlace);

  let drag: PageDrag | undefined;
  let isSwiping = false;
  const along = ({ deltaX, deltaY }: PanEvent): number => (axis === 'x' ? deltaX : deltaY);
  const begin = (event: PanEvent): void => {
    const { target, deltaX, deltaY } = event;
    // The comparison with > binds before !==. On the x axis a move of -20, 5 gives true !== true
    // and is followed; 2, 20 gives false !== true and is across. Equal parts count as vertical.
    const isAcross = Math.abs(deltaX) > Math.abs(deltaY) !== (axis === 'x');
    // Of nested containers the inner one follows.
    if (isAcross || target.closest(`[data-swipe=${axis}]`) !== domObj || drag?.state === 'ending') return;
    // Only an accepted gesture sets this, so the end of one that was turned down does nothing.
    isSwiping = true;
    // A finger going left or up has a negative distance and pulls in the next page, hence the
    // opposite signs of distance and way.
    take(along(event) < 0 ? 1 : -1);
  };
  /** Draws at the next page, or at the one before. */
  const take = (way: 1 | -1): void => {
    // Without a selected page the index is NaN, which finds no element, so nothing is selected or
    // pulled in.
    const { selectedPage = NaN, elements = [] } = container;
    if (!isFlick) drag = new PageDrag(container, axis, way);
    else if (elements[selectedPage + way]) container.selectPage(selectedPage + way, animation);
  };
  const end = (distance: number): void => {
    if (!isSwiping) return;
    isSwiping = false;
    Client.mainFrame.preventClick(); // the release of a mouse button is no click on the page
    drag?.release(distance);
  };
  const listeners: Record<string, (event: PanEvent) => void> = {
    panstart: begin,
    panmove: (event) => drag?.move(along(event)),
    panend: (event) => end(along(event)),
    // A distance of 0 is never beyond a fifth of the size, so a cancelled gesture lets the page go
    // back.
    pancancel: () => end(0),
  };
  turnByKeys(domObj, axis, (way) => {
    // While pages still run to their places a key is ignored, as a new finger is in begin.
    if (drag?.state === 'ending') return;
    take(way);
    drag?.turn();
  });
  const manager = Client.mainFrame.getHammerManager();
  if (!manager.get('pan')) manager.add('Pan', { event: 'pan' });
  // The manager belongs to the main frame, so a container also hears pans that began elsewhere;
  // begin sorts them out by their target.
  for (const [name, listener] of Object.entries(listeners) as [string, (event: GestureEvent) => void][]) {
    manager.on(name, listener);
    owned(container, () => manager.off(name, listener));
  }
}

/** The arrow keys stand for the finger. */
function turnByKeys(node: HTMLElement, axis: Axis, turn: (way: 1 | -1) => void): void {
  const [forward, back] = axis === 'x' ? ['ArrowRight', 'ArrowLeft'] : ['ArrowDown', 'ArrowUp'];
  // A plain element gets no key events without a tabindex; one that is already set is kept.
  if (!node.hasAttribute('tabindex')) node.tabIndex = 0;
  node.addEventListener('keydown', (event) => {
    const { key, target } = event;
    // Keys pressed in something inside a page bubble up to here, and an arrow in a text field must
    // go on moving the caret.
    if (target !== node || (key !== forward && key !== back)) return;
    event.preventDefault();
    turn(key === forward ? 1 : -1);
  });
}

/** A page and its neighbour under the finger, until both have come to rest. */
class PageDrag {
  /**
   * Goes forward only: release leads to ending, end to ended. Another change may call end while
   * the finger is still down, which skips ending.
   */
  state: 'following' | 'ending' | 'ended' = 'following';
  private readonly container: AltContainer;
  private readonly axis: Axis;
  private readonly drag: Drag;
  private readonly current: Element | undefined;
  /** The page that is pulled in, and what shows of it. */
  private readonly page: Parent | undefined;
  private readonly neighbour: Element | undefined;
  private readonly nodes: HTMLElement[];
  private readonly layer: Layer | undefined;
  private readonly releases: (() => void)[];
  /**
   * Stays false until release decides, so a drag that is ended early keeps the old page.
   */
  private turns = false;

  constructor(container: AltContainer, axis: Axis, way: 1 | -1) {
    // Comes before the fields are read, because ending an earlier drag can set selectedPage.
    container.endChange?.();
    const { elements = [], selectedPage = NaN, domObj } = container;
    this.container = container;
    this.axis = axis;
    this.current = singleWidget(elements[selectedPage]);
    this.page = elements[selectedPage + way];
    // Undefined also where either page has more or less than one widget; the drag then acts as if
    // no page came.
    this.neighbour = this.current && singleWidget(this.page);
    const size = axis === 'x' ? domObj.offsetWidth : domObj.offsetHeight;
    this.drag = { size, way, hasNeighbour: Boolean(this.neighbour) };
    // The current page is first and its neighbour second; place relies on this order.
    const widgets = [this.current, this.neighbour].filter((widget) => widget !== undefined);
    this.nodes = widgets.map((widget) => widget.getRootObject());
    this.releases = this.nodes.map((node) => keep(node, ['transform']));
    if (this.neighbour) {
      this.releases.push(clip(this.nodes[0]!.parentElement!));
      this.layer = layOver(this.neighbour, this.current!);
      this.releases.push(this.layer.release);
    }
    for (const { classList } of this.nodes) classList.add('altcontainer-swiping-page');
    container.endChange = () => this.end();
  }

  move(distance: number): void {
    if (this.state === 'following') this.place(offsetAt(distance, this.drag));
  }

  private place(offset: number): void {
    const { size, way } = this.drag;
    const { x, y } = this.layer ?? { x: 0, y: 0 };
    const places = [
      [offset, 0, 0],
      [offset + way * size, x, y],
    ] as const;
    // With size 314, way 1 and offset -50 the neighbour is drawn at 264, less the layer's own
    // shift along the axis.
    this.nodes.forEach(({ style }, at) => {
      const [moved, left, top] = places[at]!;
      style.transform = this.axis === 'x' ? moveTo(moved - left, -top) : moveTo(-left, moved - top);
    });
  }

  /** Goes all the way to the neighbour, without a finger. */
  turn(): void {
    this.move(0);
    this.nodes[0]?.getBoundingClientRect(); // lays the pages out where they begin
    this.release(-this.drag.way * this.drag.size);
  }

  release(distance: number): void {
    if (this.state !== 'following') return;
    this.state = 'ending';
    // With size 314 the limit is 62.8, so -50 goes back and -100 turns to the next page.
    this.turns = turnsPage(distance, this.drag);
    // The class is added before the transforms change, and getAnimations then brings the styles up
    // to date, so transitions started by this step are found.
    for (const { classList } of this.nodes) classList.add('altcontainer-swipe-animation');
    this.place(this.turns ? -this.drag.way * this.drag.size : 0);
    const moving = this.nodes.flatMap((node) => node.getAnimations());
    const transitions = moving.filter((animation) => animation instanceof CSSTransition);
    // A cancelled transition rejects its promise, hence allSettled. With no transitions the list
    // is empty and end follows almost at once.
    void Promise.allSettled(transitions.map(({ finished }) => finished)).then(() => this.end());
  }

  end(): void {
    // Both the settled transitions and endChange can lead here; the second call must not report
    // again.
    if (this.state === 'ended') return;
    this.state = 'ended';
    const { container, current, neighbour, page, nodes } = this;
    container.endChange = undefined;
    // Looked up now, since the elements may have changed during the drag. A page that is gone
    // gives -1, and the old one stays.
    const newPage = this.turns ? container.elements!.indexOf(page!) : -1;
    const { selectedPage: oldPage } = container;
    if (newPage >= 0) {
      hideWidget(current!, true);
      showWidget(neighbour!);
      container.selectedPage = newPage;
    } else if (neighbour) hideWidget(neighbour, true);
    for (const release of this.releases) release();
    for (const { classList } of nodes) {
      classList.remove('altcontainer-swiping-page', 'altcontainer-swipe-animation');
    }
    if (newPage < 0) return;
    const change = changeOf(container, 'selectedPage', newPage);
    Client.mainFrame.sendEvents([change, eventOf(container, 'onChangePage', { oldPage, newPage })]);
  }
}
