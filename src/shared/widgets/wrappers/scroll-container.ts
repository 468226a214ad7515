import type { Container } from '../base/container.ts';
import type { LibraryOptions } from './gmap.ts';

/**
 * A container moved by a touch scroller. A child of the class "pulltemplate" shows when the content is pulled down, one of the
 * class "revealtemplate" when it is scrolled back to its very top.
 */
export interface ScrollContainer extends Container {
  /**
   * Options of the scroller, as a record or its JSON text; besides, how far the content is pulled until the pull template shows
   * (`revealOffset`, 20 px) and until "onPullRefresh" is raised (`refreshOffset`, 60 px).
   */
  scrollOptions: LibraryOptions | string;
  showScrollbar: boolean;
  /** true, or a selector of the nodes at which scrolling comes to rest. */
  snap: boolean | string;
  /** px a millisecond. */
  maxSpeed: number;
  /** 1 vertical, 2 horizontal, 3 both. */
  scrollDirection: number;
}

export interface ScrollContainerOperations {
  /** Scrolls to the element with that id. */
  scrollTo(id: string): void;
  nextPage(): void;
  prevPage(): void;
  goToPage(x: number, y: number): void;
  setScrollTop(top: number): void;
  setScrollLeft(left: number): void;
  /** Measures the content again. */
  refreshScroll(): void;
  showPullTemplate(): void;
  /** The data for which the content was pulled have come. */
  hidePullTemplate(): void;
  showRevealTemplate(): void;
  hideRevealTemplate(): void;
}
