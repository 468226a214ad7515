/*
 * Shows a hint above a page's content while the user pulls it down, and asks the server side for
 * new data when the pull went far enough. Pointer events feed `press` and `drag`, whose result is
 * held in `pull`; the release then leads to `refresh` or `reset`. After `refresh` the state stays
 * refreshing, and no new pull begins until `reset` is called. The `state` attribute on the content
 * tells the style sheet what to show.
 */
import { cleanMarkup } from '../../../web/clean-markup.ts';
import type { Element } from '../../runtime/element/element.ts';
import { Client } from '../../runtime/namespace.ts';
import { owned } from '../../runtime/element/owned.ts';
import { pointOf } from '../../runtime/pointer.ts';
import { words } from '../../runtime/words.ts';
import { eventOf } from '../../ui/report.ts';
import { hapticFeedback } from '../haptics.ts';
import { getIconClass } from '../icons.ts';
import { make } from '../../ui/make.ts';
import { registerPointerEvents } from '../pointer.ts';
import { createSpinner } from '../spinner-shapes.ts';
import { drag, press, pullMin, type Pull, type PullState } from './pull.ts';

export interface RefresherTexts {
  pullText?: string | undefined;
  refreshText?: string | undefined;
}

/** Lets the user pull a page's content down to ask for new data, and shows what happens above it. */
export class Refresher {
  private readonly list: Element;
  private readonly scrolled: HTMLElement;
  private readonly node: HTMLElement;
  private readonly content: HTMLElement;
  private pull: Pull = { state: 'inactive' };

  /** @param scrolled the node that scrolls the list */
  constructor(list: Element, scrolled: HTMLElement, texts: RefresherTexts) {
    this.list = list;
    this.scrolled = scrolled;
    this.content = drawContent(texts);
    this.node = make('ion-refresher', '', this.content);
    const page = scrolled.parentElement!;
    page.classList.add('has-refresher');
    page.append(this.node);
    registerPointerEvents(scrolled, undefined, this, true, 'pm');
    // The page and its scrolling node are not the refresher's own, so the shift, the class and the
    // added node are taken back when the list goes.
    owned(list, () => {
      this.reset();
      page.classList.remove('has-refresher');
      this.node.remove();
    });
  }

  pointerStart(event: Event): void {
    // `scrollTop` can fall below 0 while a browser bounces at the top, hence no test for exactly
    // 0. While data are awaited `press` returns the pull unchanged.
    if (this.node.isConnected) this.pull = press(this.pull, pointOf(event).y, this.scrolled.scrollTop <= 0);
  }

  pointerMove(event: Event): void {
    if (this.pull.startY === undefined) return;
    const isSliding = (event.target as HTMLElement).closest('.active-slide');
    // A row sliding sideways, or a click already prevented, means that the gesture belongs to
    // something else. The reset drops `startY`, so the remaining moves of this press do nothing.
    if (isSliding || Client.mainFrame.isClickPrevented()) {
      this.reset();
      return;
    }
    const { pull, follows, ends } = drag(this.pull, pointOf(event).y);
    // True once per pull, at the step that leaves the inactive state; it compares with the old
    // pull and so stands before the assignment.
    if (pull.state !== 'inactive' && this.pull.state === 'inactive') {
      this.node.style.top = this.scrolled.style.marginTop; // below the bars
      this.node.classList.add('refresher-active');
    }
    this.pull = pull;
    // `pointerEnd` reads the stored pull, so the new one is stored first. An ending step has no
    // `follows`, and the method stops below without undoing the move to the waiting place.
    if (ends) this.pointerEnd();
    if (follows === undefined) return;
    this.show(pull.state);
    this.moveTo(follows, 'none');
    // At 0 the finger is back at or above its start, and the browser may scroll as usual.
    if (follows && event.cancelable) event.preventDefault();
  }

  pointerEnd(): void {
    // Taken out first, because `refresh` and `reset` both replace the pull. As neither keeps a
    // `startY`, a second end of the same gesture returns at once.
    const { startY, state, hasMoved } = this.pull;
    if (startY === undefined) return;
    if (state === 'ready') this.refresh();
    else this.reset();
    if (hasMoved) Client.mainFrame.preventClick(); // or the release would press a row
  }

  pointerOut(event: Event): void {
    const { relatedTarget: to } = event as MouseEvent; // none when a touch is cancelled
    // Moving onto a node inside the content is no end. With no related target `contains` yields
    // false, so a cancelled touch ends the pull.
    if (!this.scrolled.contains(to as Node | null)) this.pointerEnd();
  }

  /** Asks the server side for new data; the content waits a little below its place until they have come. */
  refresh(): void {
    Client.mainFrame.preventClick();
    // Without a `startY` later moves and releases are ignored, and the content stays where
    // `moveTo` puts it.
    this.pull = { state: 'refreshing' };
    this.show('refreshing');
    this.moveTo(pullMin);
    Client.mainFrame.sendEvents([eventOf(this.list, 'onRefresh', {})]);
    hapticFeedback({ type: '>m' });
  }

  reset(): void {
    this.pull = { state: 'inactive' };
    this.show('inactive');
    this.node.classList.remove('refresher-active');
    this.moveTo(0);
  }

  private show(state: PullState): void {
    this.content.setAttribute('state', state);
  }
  /** Glides there as the style sheet says, unless the content follows a finger. */
  private moveTo(distance: number, transition = ''): void {
    // At 60 px the clip leaves the top 60 px of the hint visible, just the gap that the shifted
    // content opens; at 0 the hint is hidden entirely.
    Object.assign(this.scrolled.style, { transition, transform: `translate3d(0,${distance}px,0)` });
    // What the content still covers would shine through it.
    this.node.style.clipPath = `inset(0 0 calc(100% - ${distance}px) 0)`;
  }
}

/**
 * The default words stand in only for texts that are undefined; an empty text stays empty.
 */
function drawContent({
  pullText = words.pullToRefresh,
  refreshText = words.refreshing,
}: RefresherTexts): HTMLElement {
  const arrow = make('ion-icon', `icon-ios ${getIconClass('arrow-down')}`);
  arrow.ariaHidden = 'true';
  const spinner = make('div', 'refresher-refreshing-icon');
  spinner.innerHTML = createSpinner();
  const text = (markup: string): HTMLElement => make('div', 'refresher-pulling-text', cleanMarkup(markup));
  const content = make(
    'ion-refresher-content',
    '',
    make('div', 'refresher-pulling', make('div', 'refresher-pulling-icon', arrow), text(pullText)),
    make('div', 'refresher-refreshing', spinner, text(refreshText)),
  );
  content.setAttribute('role', 'status');
  content.setAttribute('pullingtext', pullText);
  content.setAttribute('refreshingtext', refreshText);
  content.setAttribute('state', 'inactive');
  return content;
}
