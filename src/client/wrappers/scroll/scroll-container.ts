/*
 * Puts a container's children into an inner node that a touch scroller moves within a frame. The
 * widget is built first, and a turn later start creates the scroller from the options gathered by
 * then; until that, methods that need myScroll do nothing or report 0. Each move comes in through
 * onScrollHandler, which tells the server side, follows a pull, updates a list of records and asks
 * for the next page. Changes of size or children lead to measure, which renews the scroller's
 * limits. The scroller counts offsets as negative numbers, the server side as positive ones.
 */
import type {
  ScrollContainer as Properties,
  ScrollContainerOperations,
} from '../../../shared/widgets/wrappers/scroll-container.ts';
import type { Insertion } from '../../../shared/wire/element-config.ts';
import { Container } from '../../base/container/container.ts';
import { takeTemplate } from '../../base/container/list-box.ts';
import { placeOf } from '../../base/container/scroll-into-view.ts';
import {
  Element,
  type Parent,
  type PropertySet,
  type WidgetDefinition,
} from '../../runtime/element/element.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { takeEvent } from '../../ui/events.ts';
import { keepTouches } from '../../ui/keep-touches.ts';
import { libraryOptions, type LibraryOptions } from '../../ui/library-options.ts';
import { later, owned } from '../../runtime/element/owned.ts';
import { ownClass } from '../../ui/own-class.ts';
import { changeOf, eventOf } from '../../ui/report.ts';
import { reportFault } from '../../runtime/element/report-fault.ts';
import { soon } from '../../ui/soon.ts';
import { standInForPage } from './page-scrolling.ts';
import { end, move, type Pull } from './pull.ts';
import { TouchScroller } from './touch-scroller.ts';

/** px per millisecond at most, where a list has to get its records meanwhile. */
const listSpeed = 2;
/** Milliseconds in which a scroll is not told: it comes from an offset that the server has set. */
const quietAfterSet = 100;
/** The longest way takes so many milliseconds. */
const longestMove = 1000;

const properties: PropertyTable<ScrollContainer, Properties> = {
  // Replaces the object that showScrollbar, snap and scrollDirection write into. If reading fails,
  // the former options stay.
  scrollOptions(container, given) {
    try {
      const options = libraryOptions(given);
      container.scrollOptions = options;
      for (const name of ['revealOffset', 'refreshOffset'] as const) {
        // The widget uses these two itself, in followPull. A missing one or 0 leaves the usual
        // offset.
        if (options[name]) container[name] = Number(options[name]);
      }
    } catch (error) {
      reportFault(container, `The scroller's options can't be read: ${(error as Error).message}`);
    }
  },
  showScrollbar({ scrollOptions }, shows) {
    if (shows) scrollOptions['scrollbars'] = shows;
  },
  snap({ scrollOptions }, snap) {
    if (!snap) return;
    scrollOptions['snap'] = true;
    scrollOptions['snapTo'] = typeof snap === 'string' ? snap : undefined;
  },
  maxSpeed(container, speed) {
    container.maxSpeed = speed;
  },
  scrollDirection({ scrollOptions }, direction) {
    // 1 scrolls up and down only, 2 sideways only, and another number both ways.
    Object.assign(scrollOptions, { scrollX: direction !== 1, scrollY: direction !== 2 });
  },
  scrollTop(container, top) {
    // The time is noted before the move, because the move may reach onScrollHandler at once.
    container.scrollSetTime = Date.now();
    container.setScrollTop(top);
  },
  scrollLeft(container, left) {
    container.scrollSetTime = Date.now();
    container.setScrollLeft(left);
  },
  layout() {},
  className: ownClass('scroll-container'),
};

/** A container whose content a touch scroller moves. It can be pulled to ask for new data. */
export class ScrollContainer extends Container implements Record<keyof ScrollContainerOperations, unknown> {
  declare scrollOptions: LibraryOptions;
  declare maxSpeed?: number;
  /** px by which the content is pulled until the header shows, and until new data are asked for. */
  declare revealOffset: number;
  declare refreshOffset: number;
  /** What the scroller moves. */
  declare scroller: HTMLElement;
  /** Comes a turn after the widget. */
  declare myScroll?: TouchScroller;
  declare pullDomObj?: HTMLElement | undefined;
  declare revealDomObj?: HTMLElement | undefined;
  /** The header above the content has been scrolled out of sight, which takes a page that shows. */
  declare hasHidden?: boolean;
  /**
   * After build it changes through showPull, which keeps the header's classes in step with it.
   */
  declare pull: Pull;
  declare handleScroll: boolean;
  /** What the server side knows. */
  declare lastScrollTop?: number;
  declare lastScrollLeft?: number;
  /** Where the content was at its last move. */
  declare lastY: number;
  /**
   * Measures soon rather than at once, when changed children and sizes can be seen.
   */
  declare refreshScroll: () => void;

  override build(definition: WidgetDefinition): void {
    // The property setters write into these, so they must be there before updateElement.
    Object.assign(this, { revealOffset: 20, refreshOffset: 60, scrollOptions: {}, pull: 'hidden', lastY: 0 });
    this.refreshScroll = soon(this, () => this.measure());
    this.domObj = document.createElement('div');
    this.domObj.className = 'scroll-container';
    this.scroller = document.createElement('div');
    this.domObj.append(this.scroller);
    this.updateElement(definition);
    this.attachEvents(definition.events);
    this.parent.appendChildObject(this, this.domObj);
    this.createChildren(definition);
    // By then the children are there and the options complete: start reads them once.
    later(this, 0, () => this.start());
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }

  /** The scroller tells of scrolling, not the page. */
  override attachEvents(names?: string[]): void {
    this.handleScroll = takeEvent(names, 'onScroll');
    super.attachEvents(names);
  }

  // ---- The scroller ----

  private start(): void {
    const { domObj, scroller, scrollOptions, rowCount, maxSpeed } = this;
    // Options before the spread can be overruled by scrollOptions, those after it can't. Probe
    // type 3 makes the library tell of each step, also while the content runs on by itself; pulls
    // and lists depend on that. A maxSpeed of the widget goes first, then the limit for lists,
    // then the one in scrollOptions.
    const scroll = new TouchScroller(domObj, {
      preventDefault: false, // what lies inside needs its mouse events
      interactiveScrollbars: true,
      ...scrollOptions,
      probeType: 3,
      mouseWheel: true,
      maxSpeed: maxSpeed ?? (rowCount ? listSpeed : scrollOptions['maxSpeed']),
    });
    this.myScroll = scroll;
    scroll.onMove = () => this.onScrollHandler();
    // Letting go after a scroll must not count as a click on the row under the finger.
    scroll.onRelease = () => Client.mainFrame.preventClick();
    if (scroll.options['scrollX']) keepTouches(domObj);
    if (!scroll.options['scrollY']) domObj.style.touchAction = 'pan-y'; // the page around it still scrolls
    // Both are watched, because the limits depend on the size of the frame and of the content.
    const sizes = new ResizeObserver(this.refreshScroll);
    sizes.observe(domObj);
    sizes.observe(scroller);
    standInForPage(domObj, scroll);
    // Neither the observer nor a running movement may outlive the widget.
    owned(this, () => {
      sizes.disconnect();
      scroll.destroy();
    });
    this.measure();
  }

  private measure(): void {
    const { myScroll, revealDomObj } = this;
    if (!myScroll) return;
    const height = this.getListTopOffset();
    // With less content the header above it could not be scrolled out of sight.
    this.scroller.style.minHeight = height ? `calc(101% + ${height}px)` : '';
    if (this.list) this.scroller.style.paddingBottom = `${height}px`; // its rows begin below the header
    // Comes after the styles above, so that the limits include them. A header of 60 px then leaves
    // at least 60 px to scroll, enough to hide it.
    myScroll.refresh();
    // Once for each header. In a page that doesn't show, the height is 0, so a later measurement
    // does it.
    if (height && !this.hasHidden) {
      this.hasHidden = true;
      this.hideRevealTemplate();
      revealDomObj!.style.visibility = '';
    }
    this.getNextPage();
  }

  private onScrollHandler(): void {
    const { touches } = Client.mainFrame;
    const now = Date.now();
    // An offset that the server has just set is not told back to it.
    if (this.handleScroll && now - (this.scrollSetTime ?? 0) > quietAfterSet) this.tellScroll();
    // Before getNextPage and the list, so that pull is up to date with this move.
    this.followPull();
    if (this.list?.template) this.updateListBox();
    this.getNextPage();
    touches.lastScroll = { node: this.domObj, time: now };
  }

  private tellScroll(): void {
    const events = [];
    const [top, left] = [this.getScrollTop(), this.getScrollLeft()];
    // An offset goes out when it differs from the last one told; onScroll itself goes out each
    // time. From 100 to 150 with the left at 0, that is one change and the event.
    if (top !== this.lastScrollTop) events.push(changeOf(this, 'scrollTop', top));
    if (left !== this.lastScrollLeft) events.push(changeOf(this, 'scrollLeft', left));
    Object.assign(this, { lastScrollTop: top, lastScrollLeft: left });
    Client.mainFrame.sendEvents([...events, eventOf(this, 'onScroll', {})]);
  }

  // ---- Places, as the server side and the list of records know them ----

  override getScrollTop(): number {
    // The scroller's y of -120 is 120 here; without a scroller it is 0.
    return Math.round(Math.abs(this.myScroll?.y ?? 0));
  }
  override getScrollLeft(): number {
    return Math.round(Math.abs(this.myScroll?.x ?? 0));
  }
  /** Rows may still be on their way, so whether there is such a place is seen a turn later. */
  override setScrollTop(top: number): void {
    this.myScroll?.scrollTo(0, -top);
    this.refreshScroll();
  }
  override setScrollLeft(left: number): void {
    this.myScroll?.scrollTo(-left, 0);
    this.refreshScroll();
  }
  scrollTo(id: string): void {
    const node = document.getElementById(id);
    if (!node || !this.scroller.contains(node)) return;
    // Both boxes move together, so their distance doesn't depend on the present offset. With the
    // content at -200 and the node at 100, the new y is -300.
    const [to, from] = [node.getBoundingClientRect(), this.scroller.getBoundingClientRect()];
    this.go(from.left - to.left, from.top - to.top);
  }
  private go(x: number, y: number, ms?: number): void {
    const { myScroll } = this;
    if (!myScroll) return;
    // One millisecond for each px of the longer way: 300 px take 300 ms, 2400 px take the longest
    // 1000.
    const way = Math.max(Math.abs(x - myScroll.x), Math.abs(y - myScroll.y));
    myScroll.moveTo(x, y, ms ?? Math.min(way, longestMove));
  }
  nextPage(): void {
    // Without snap there are no pages, and the call does nothing. The two methods below keep the
    // same rule.
    if (this.myScroll?.pages?.length) this.myScroll.next();
  }
  prevPage(): void {
    if (this.myScroll?.pages?.length) this.myScroll.prev();
  }
  goToPage(x: number, y: number): void {
    if (this.myScroll?.pages?.length) this.myScroll.goToPage(x, y);
  }

  override setPosition(record?: number): boolean {
    const { myScroll, domObj, scrollDuration = 0 } = this;
    // Without a record the position property counts. False tells that there is no scroller or no
    // such row yet.
    const place = myScroll && placeOf(this, record ?? this.position);
    if (!place) return false;
    const inView = -myScroll.y;
    // Other rows than those of a list of records are found where they are now.
    const top = place.top + (this.list ? this.getListTopOffset() : inView);
    // The offset at which the row ends at the lower edge: a row at 1500 of 50 px in a frame of 400
    // gives 1150.
    const bottom = top + place.height - domObj.clientHeight;
    const ms = this.animate === false ? 0 : scrollDuration;
    // A record that is asked for goes to the top. The position property moves no more than needed:
    // to the top if the row lies above, to the lower edge if below, and not at all if it is in
    // view.
    if (record !== undefined || top < inView) this.go(myScroll.x, -top, ms);
    else if (bottom > inView) this.go(myScroll.x, -bottom, ms);
    return true;
  }

  // ---- The headers ----

  private followPull(): void {
    const { myScroll, lastY, revealOffset, refreshOffset } = this;
    const { y, directionY, isReturning } = myScroll!;
    // Kept even when the next line returns, since the following move compares with it.
    this.lastY = y;
    // The move that brings the list back from above 0 still goes through, because "hidingOnReturn"
    // ends there.
    if (!this.pullDomObj || (y <= 0 && lastY <= 0)) return;
    const before = this.pull;
    const isPulled = directionY === -1;
    const hasRows = this.hasRealChildren();
    this.showPull(move(before, { y, isPulled, isReturning, hasRows, revealOffset, refreshOffset }));
    // Asks on entering the state, not on each move within it: with offsets of 20 and 60, moves to
    // 30, 70 and 90 send one event, at 70.
    if (this.pull === 'refreshing' && before !== 'refreshing') {
      Client.mainFrame.sendEvents([eventOf(this, 'onPullRefresh')]);
    }
  }
  private showPull(pull: Pull): void {
    const { classList } = this.pullDomObj ?? {};
    this.pull = pull;
    classList?.toggle('visible', pull !== 'hidden');
    // While it waits for the list to return, the header still looks as it did during the refresh.
    classList?.toggle('refreshing', pull === 'refreshing' || pull === 'hidingOnReturn');
  }
  showPullTemplate(): void {
    // A refresh that goes on must not be set back to "shown".
    if (this.pull === 'hidden') this.showPull('shown');
  }
  hidePullTemplate(): void {
    // If the list is still pulled, a refresh becomes "hidingOnReturn" and followPull hides the
    // header later.
    this.showPull(end(this.pull, this.myScroll?.y ?? 0));
  }
  showRevealTemplate(): void {
    this.myScroll?.scrollTo(0, 0);
  }
  hideRevealTemplate(): void {
    // A turn later, when the limits have been renewed; before, the scroller might not let the
    // content go so far.
    later(this, 0, () => this.myScroll?.scrollTo(0, -this.getListTopOffset()));
  }
  override getListTopOffset(): number {
    return this.revealDomObj?.offsetHeight ?? 0;
  }
  hasRealChildren(): boolean {
    // Headers and the template don't count as rows. Without real rows, move need not wait for the
    // list to return.
    const others = [this.pullDomObj, this.revealDomObj, this.list?.template?.getRootObject()];
    const children = (this.elements ?? []) as Element[];
    return children.some((child) => child.visible && !others.includes(child.getRootObject?.()));
  }

  // ---- Children ----

  override appendChildObject(child: Parent, node: HTMLElement): void {
    const isPull = node.classList.contains('pulltemplate');
    const isEditing = Client.mainFrame.isEditing();
    if (isPull && !isEditing) {
      this.pullDomObj = node;
      node.style.display = node.style.visibility = '';
      // It goes into the frame and not into the scroller, so the content moves without it.
      this.domObj.append(node);
      return;
    }
    // In the editor the header stands among the other children, where it can be seen.
    if (isPull) Object.assign(node.style, { transform: 'none', position: 'static' });
    if (node.classList.contains('revealtemplate')) {
      this.revealDomObj = node;
      // Hidden until measure has scrolled it out, so that it doesn't flash up. A new header starts
      // this again.
      this.hasHidden = false;
      node.style.visibility = 'hidden';
    }
    this.scroller.append(node);
    if (this.list && child instanceof Element) this.moveToListPosition(child);
  }
  /** A child may have been put beside a sibling that stands elsewhere. */
  override onPositionChildObject(place: number): void {
    const node = (this.elements![place] as Element).getRootObject?.();
    if (!node) return;
    // The pull header belongs to the frame, the other children to the scroller.
    const parent = node === this.pullDomObj ? this.domObj : this.scroller;
    if (node.parentNode !== parent) parent.append(node);
  }
  override onRemoveChildObject(child: Parent): void {
    const node = (child as Element).getRootObject?.();
    // A forgotten header no longer follows pulls or adds to the height at the top.
    if (node === this.pullDomObj) this.pullDomObj = undefined;
    if (node === this.revealDomObj) this.revealDomObj = undefined;
  }
  override insertBefore(content: Insertion): Parent | undefined {
    const child = super.insertBefore(content);
    // Another child changes the height, and with it how far the content can go.
    this.refreshScroll();
    return child;
  }
  override removeChild(content: { id: string; triggerAnimation?: boolean }): void {
    super.removeChild(content);
    this.refreshScroll();
  }

  // ---- Lists of records ----

  override initListBox(): void {
    const { list } = this;
    if (!list || list.template || !this.elements?.length) return;
    const rows = this.elements as Element[];
    const isHeader = ({ domObj }: Element): boolean => domObj?.matches('.pulltemplate, .revealtemplate');
    // The first row that is no header becomes the template; if there is none, the first child
    // does.
    takeTemplate(this, list, rows.find((row) => row.domObj && !isHeader(row)) ?? rows[0]!);
    this.measure();
  }
  override getNextPage(): void {
    const { myScroll, domObj, moreRows } = this;
    // A frame without height doesn't show, and any distance would seem near the end.
    if (!moreRows || !myScroll || !domObj.clientHeight) return;
    // What is left below the frame: at -450 of at most -600 that is 150, and a frame of 400 asks
    // from 200 down.
    if (myScroll.y - myScroll.maxScrollY > domObj.clientHeight / 2) return;
    const pos = this.getScrollTop();
    // Cleared before the event goes out, so that further moves don't ask again until moreRows is
    // set anew.
    this.moreRows = false;
    Client.mainFrame.sendEvents([changeOf(this, 'scrollTop', pos), eventOf(this, 'onNextPage', { pos })]);
  }
}
publish({ ScrollContainer });
