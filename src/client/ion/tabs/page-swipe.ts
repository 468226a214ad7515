/*
 * Turns the moves of a finger into a change of page. A press stores a state, the moves carry it on
 * through swipe, and once that names a side two pages follow the finger. Letting go starts the
 * rest of the way, and end clears up and selects the page if the change holds. The endChange slot
 * of the tabs holds the way to finish at once, so that another change can complete this one first.
 */
import { Client } from '../../runtime/namespace.ts';
import { pointOf } from '../../runtime/pointer.ts';
import type { IonTab } from './tab.ts';
import { changesPage, swipe, type SwipeSide, type TabSwipe } from './tab-swipe.ts';
import type { IonTabs } from './tabs.ts';

/** Two pages under a finger, until both have come to rest. */
interface Moving {
  leaving: IonTab;
  entering: IonTab;
  side: SwipeSide;
  /** px */
  width: number;
}

/** Lets a finger pull the neighbour of the selected page in. */
export class PageSwipe {
  private readonly tabs: IonTabs;
  private state: TabSwipe | undefined;
  private moving: Moving | undefined;

  constructor(tabs: IonTabs) {
    this.tabs = tabs;
  }

  /** Hidden and disabled pages, and those that are only buttons, are passed over. */
  private neighbour(side: SwipeSide): IonTab | undefined {
    const pages = this.tabs.pages();
    // Without a selected page the search to the left begins at the first page, and to the right
    // there is none.
    const place = this.tabs.selectedPage ?? -1;
    const isPage = (page: IonTab): boolean => page.visible !== false && !page.disabled && page.ne() > 0;
    return side === 'left'
      ? pages.slice(place + 1).find(isPage)
      : pages.slice(0, Math.max(place, 0)).findLast(isPage);
  }

  pointerStart(event: Event): void {
    if (this.state?.side) return; // a second finger changes nothing
    this.state = { start: pointOf(event), startedAt: event.timeStamp, pulled: 0 };
  }

  pointerMove(event: Event): void {
    const { state } = this;
    if (!state) return;
    // The question is put only until a side is set, because begin calls preventClick itself and
    // the swipe would otherwise give way to its own mark.
    const isTaken = !state.side && Client.mainFrame.isClickPrevented(); // another widget follows the finger
    const next = isTaken ? undefined : swipe(state, pointOf(event), (side) => Boolean(this.neighbour(side)));
    if (next?.side && !state.side) this.begin(next.side); // ends the swipe before it
    // Stored after begin, since ending an earlier swipe there clears this field. When swipe
    // returns nothing, further moves are ignored until the next press.
    this.state = next;
    if (!next?.side) return;
    if (event.cancelable) event.preventDefault();
    this.place(next.pulled);
  }

  private begin(side: SwipeSide): void {
    const { tabs } = this;
    // Runs before the pages are looked up, because ending the earlier change may select another
    // page and so shift the neighbours.
    tabs.endChange?.();
    Client.mainFrame.preventClick();
    const { shownPage: leaving, domObj } = tabs;
    const entering = this.neighbour(side);
    if (!leaving || !entering) return;
    const moving = { leaving, entering, side, width: domObj.offsetWidth };
    this.moving = moving;
    entering.domObj.style.display = '';
    // Until the finger lets go, an interruption puts the pages back without a change.
    tabs.endChange = () => this.end(moving, false);
  }

  private place(pulled: number): void {
    if (!this.moving) return;
    const { leaving, entering, side, width } = this.moving;
    // With a width of 400 and 80 px pulled to the left, the leaving page stands at -80 and the
    // entering one at 320. To the right, pulled is -80 and they stand at 80 and -320.
    const beside = side === 'left' ? width : -width;
    leaving.domObj.style.transform = `translate3d(${-pulled}px, 0px, 0px)`;
    entering.domObj.style.transform = `translate3d(${beside - pulled}px, 0px, 0px)`;
  }

  pointerEnd(event: Event): void {
    const { state, moving } = this;
    // Cleared at once, so a new press is accepted while the pages still glide.
    this.state = undefined;
    if (!state?.side || !moving) return;
    this.release(moving, changesPage(state, pointOf(event).x, event.timeStamp, moving.width));
  }
  pointerOut(event: Event): void {
    const { relatedTarget } = event as MouseEvent;
    // Moving between nodes inside the tabs goes on with the swipe; leaving the window gives null,
    // which is not contained, and ends it.
    if (!this.tabs.domObj.contains(relatedTarget as Node | null)) this.pointerEnd(event);
  }

  private release(moving: Moving, changes: boolean): void {
    const { leaving, entering, side, width } = moving;
    Client.mainFrame.preventClick(); // the release of a mouse button is no click on the page
    const nodes = [leaving.domObj, entering.domObj];
    for (const { classList } of nodes) classList.add('complete-swipe');
    nodes[0]!.getBoundingClientRect(); // the way begins where the finger has left them
    // At the full width the entering page arrives at 0; at 0 the leaving page is back in its
    // place.
    this.place(changes ? (side === 'left' ? width : -width) : 0);
    this.tabs.endChange = () => this.end(moving, changes);
    const moves = nodes.flatMap((node) => node.getAnimations());
    // A cancelled transition rejects its promise, so allSettled is used to reach the end in that
    // case too. With no transition running the list is empty and the end follows directly.
    void Promise.allSettled(moves.map(({ finished }) => finished)).then(() => this.end(moving, changes));
  }

  private end(moving: Moving, changes: boolean): void {
    const { tabs } = this;
    // Both endChange and the settled transitions can call this for the same swipe; the second call
    // finds another value and does nothing.
    if (this.moving !== moving) return;
    this.moving = this.state = undefined;
    tabs.endChange = undefined;
    for (const { domObj } of [moving.leaving, moving.entering]) {
      domObj.classList.remove('complete-swipe');
      domObj.style.transform = '';
    }
    if (changes) {
      tabs.oldSelectedPage = tabs.selectedPage;
      // The index is looked up only now, as pages may have come or gone during the glide.
      tabs.selectedPage = tabs.pages().indexOf(moving.entering);
    }
    tabs.settle();
    if (changes) tabs.sendPage();
  }
}
