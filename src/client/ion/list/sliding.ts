/*
 * Slides the rows of a list sideways over their commands and settles them open or closed. One set
 * of listeners per list finds the touched row's `Sliding` through a map from wrapper nodes. A
 * press is remembered in `start`; moves wait until `nextOf` names a side, then `slide` follows the
 * finger by the rules of slide.ts. The release goes through `openMenu`, which either records the
 * row in `open` or lets it glide back and calls `reset` afterwards. A long press instead hands the
 * offered groups to a callback.
 */
import type { Element } from '../../runtime/element/element.ts';
import { appContainer, Client } from '../../runtime/namespace.ts';
import { later, owned } from '../../runtime/element/owned.ts';
import { pointOf } from '../../runtime/pointer.ts';
import { hapticFeedback } from '../haptics.ts';
import { make } from '../../ui/make.ts';
import { registerPointerEvents, type PointerHooks } from '../pointer.ts';
import {
  beginSlide,
  hasLeft,
  nextOf,
  runsDefault,
  shownDistance,
  slideTo,
  staysOpen,
  type Sample,
  type Slide,
  type SwipeSide,
  type Track,
} from './slide.ts';
import { IonSwipe } from './swipe.ts';

const longPress = 600;
/** Milliseconds that a row takes back to its place. */
const resetAfter = 500;
/** Milliseconds until the default command gets its usual width back. */
const narrowAfter = 200;

const sampleOf = (event: Event): Sample => ({ ...pointOf(event), time: event.timeStamp });

interface OpenSide {
  side: SwipeSide;
  width: number;
  stopWatching: () => void;
}

/**
 * Both collections are keyed weakly by nodes, so an entry does not keep a removed row or list
 * alive.
 */
const slidings = new WeakMap<globalThis.Element, Sliding>();
const followed = new WeakSet<HTMLElement>();

/** Lets the rows of a list follow a finger: one set of listeners serves all. */
export function followRows(list: HTMLElement): void {
  // Every row's constructor calls this for its list, and only the first call may register, or each
  // event would reach a row several times.
  if (followed.has(list)) return;
  followed.add(list);
  const pass = (hook: keyof PointerHooks) => (event: Event) => {
    // A target outside any row has no such ancestor; the lookup then finds nothing and the event
    // is ignored.
    const row = slidings.get((event.target as globalThis.Element).closest('ion-item-sliding')!);
    if (row?.list === list) row[hook](event); // the rows of a list in the list have their own
  };
  const hooks = {
    pointerStart: pass('pointerStart'),
    pointerMove: pass('pointerMove'),
    pointerEnd: pass('pointerEnd'),
    pointerOut: pass('pointerOut'),
  };
  registerPointerEvents(list, undefined, hooks, false, 'pm pe');
}

/** The part of a list's row that slides it over its commands. */
export class Sliding {
  /** Holds the row's node and the commands. */
  readonly wrapper: HTMLElement;
  private readonly row: Element;
  private readonly onLongPress: (groups: IonSwipe[]) => void;
  /**
   * Set from the press until the gesture is over or given up; unset, moves are ignored.
   */
  private start: Sample | undefined;
  private slide: Slide | undefined;
  /**
   * Outlives the gesture: it is set while the row rests beside its commands, and the next slide
   * then begins at their width.
   */
  private open: OpenSide | undefined;
  private stopLongPress: (() => void) | undefined;
  /** A long press has opened something below the finger. */
  private hasOffered = false;
  private stopReset: (() => void) | undefined;

  /**
   * The row must have its parent already, since the parent's node is the list to follow.
   */
  constructor(row: Element, onLongPress: (groups: IonSwipe[]) => void) {
    this.row = row;
    this.onLongPress = onLongPress;
    this.wrapper = make('ion-item-sliding', 'item-wrapper');
    slidings.set(this.wrapper, this);
    followRows(row.parent.domObj);
  }
  /** The node whose rows the row is one of. */
  get list(): HTMLElement {
    return this.row.parent.domObj;
  }

  private groups(): IonSwipe[] {
    return (this.row.elements ?? []).filter((child) => child instanceof IonSwipe);
  }
  private groupsAt(side: SwipeSide): IonSwipe[] {
    return this.groups().filter((group) => group.isAt(side));
  }

  // ---- The gesture ----

  pointerStart(event: Event): void {
    // Other mouse buttons than the main one are ignored. A touch event has no `button`, and
    // undefined > 0 is false, so touches pass.
    if ((event as MouseEvent).button > 0) return;
    this.hasOffered = false;
    this.start = sampleOf(event);
    const offered = this.groups().filter((group) => group.isOffered());
    // A timer that already runs is kept, so a second press during the first starts no other.
    if (!offered.length || this.stopLongPress) return;
    this.stopLongPress = later(this.row, longPress, () => {
      // Forgetting the press keeps later moves from sliding the row; `hasOffered` remains for the
      // release to see.
      this.forget();
      this.hasOffered = true;
      this.onLongPress(offered);
    });
  }

  pointerMove(event: Event): void {
    const { start } = this;
    if (!start) return;
    // Something else has claimed the gesture, so a slide under way is taken back, and the rest of
    // the press is ignored.
    if (Client.mainFrame.isClickPrevented()) {
      if (this.slide) this.reset();
      this.forget();
      return;
    }
    const now = sampleOf(event);
    // More than 8 px ends the wait for a long press, although a slide needs more than 10.
    if (hasLeft(start, now)) this.cancelLongPress();
    if (!this.slide) {
      const next = nextOf(start, now, (side) => this.groupsAt(side).length > 0, this.open?.side);
      if (next === 'leave') this.forget();
      if (next === 'leave' || next === 'wait') return;
      // The commands are shown and measured once, when the slide begins; later steps reuse that
      // track.
      this.slide = beginSlide(start, now, this.uncover(next), this.open !== undefined);
      this.row.domObj.classList.remove('activated');
    }
    this.follow(slideTo(this.slide, now), now);
    if (event.cancelable) event.preventDefault();
  }

  private follow(slide: Slide, { time }: Sample): void {
    const { side } = slide.track;
    const isActive = slide.activeSince !== undefined;
    // Compares with the step before, so the class and the haptic signal change only when the
    // default command switches on or off. `this.slide` must therefore be replaced afterwards.
    if (isActive !== (this.slide!.activeSince !== undefined)) {
      this.wrapper.classList.toggle(`active-swipe-${side}`, isActive);
      hapticFeedback({ type: '>m' });
    }
    this.slide = slide;
    // The style sheet's transition applies only while the row catches up after the default command
    // was given up; otherwise any transition would make it lag behind the finger.
    this.row.domObj.style.transition = time < slide.glidesUntil ? '' : 'none';
    this.move(side, shownDistance(slide));
  }

  pointerEnd(event: Event): void {
    if (this.hasOffered && event.type === 'touchend') event.preventDefault(); // or the release would press it
    // Copied before `forget` clears both. A second end of the same gesture finds neither and does
    // nothing.
    const { start, slide } = this;
    this.forget();
    if (!start || !slide) return;
    const now = sampleOf(event);
    const { side } = slide.track;
    this.row.domObj.style.transition = '';
    const opens = staysOpen(slide, now);
    // No side is passed, so the check for a row that is already open is skipped and the side comes
    // from the wrapper's class.
    this.openMenu(opens);
    if (!opens || slide.activeSince === undefined) return;
    // A default command active for 200 ms or less is not run; the commands just stay open.
    if (runsDefault(slide, now))
      this.groupsAt(side)
        .find((group) => group.hasDefault())
        ?.chooseDefault();
    // Only a row that is still open needs this; a closed one loses these classes in `reset`.
    later(this.row, narrowAfter, () => {
      if (this.open) this.wrapper.classList.remove('active-swipe-left', 'active-swipe-right');
    });
  }

  pointerOut(event: Event): void {
    const { relatedTarget: to } = event as MouseEvent; // none when a touch is cancelled
    // Passing onto a node within the wrapper does not end the slide, while a missing related
    // target does.
    if (!this.wrapper.contains(to as Node | null)) this.pointerEnd(event);
  }

  private cancelLongPress(): void {
    this.stopLongPress?.();
    this.stopLongPress = undefined;
  }
  private forget(): void {
    this.cancelLongPress();
    this.start = undefined;
    this.slide = undefined;
  }

  // ---- The commands ----

  /** Lets the commands of a side show below the row, and measures them. */
  private uncover(side: SwipeSide): Track {
    // A reset still pending from an earlier closing would otherwise strip the classes in the
    // middle of the new slide.
    this.stopReset?.();
    const { classList } = this.wrapper;
    classList.add('active-slide');
    for (const one of ['left', 'right']) classList.toggle(`active-options-${one}`, one === side);
    const groups = this.groupsAt(side);
    // Groups of 80 and 60 px on the right get no offset and `right: 80px`, and the track is 140
    // wide.
    let width = 0;
    for (const group of groups) {
      group.domObj.style[side] = width ? `${width}px` : ''; // beside the group before it
      width += group.calcSwipeWidth();
    }
    const hasDefault = groups.some((group) => group.hasDefault());
    return { side, width, rowWidth: this.wrapper.offsetWidth, hasDefault };
  }

  private move(side: SwipeSide, distance: number): void {
    // Commands on the right are uncovered by moving the row left, hence the negative x.
    const x = side === 'right' ? -distance : distance;
    this.row.domObj.style.transform = `translate3d(${x}px, 0, 0)`;
  }

  /** @param side given when no finger has slid the row there */
  openMenu(opens: boolean, side?: SwipeSide): void {
    // A call that names a side leaves a row alone that is already open, on whichever side.
    if (opens && side && this.open) return;
    const track = opens ? this.uncover(side ?? this.sideShown()) : undefined;
    Client.mainFrame.preventClick();
    this.cancelLongPress();
    // The old listeners go before new ones are added; reopening would otherwise leave a second set
    // on the container.
    this.open?.stopWatching();
    this.open = undefined;
    if (track) {
      this.move(track.side, track.width);
      this.open = { side: track.side, width: track.width, stopWatching: this.watchOutside() };
      return;
    }
    // The classes stay while the row glides back, so the commands remain visible until it covers
    // them; `reset` removes them after 500 ms.
    this.row.domObj.style.transform = 'translate3d(0, 0, 0)';
    this.stopReset?.();
    this.stopReset = later(this.row, resetAfter, () => this.reset());
  }
  /** The commands have changed or gone: what shows of them is drawn anew. */
  refresh(): void {
    // Opening again measures the new widths; when no group is left on that side, the row closes
    // instead.
    if (this.open) this.openMenu(this.groupsAt(this.open.side).length > 0);
  }
  private sideShown(): SwipeSide {
    return this.wrapper.classList.contains('active-options-left') ? 'left' : 'right';
  }

  /** A touch or a scroll elsewhere covers the commands again. */
  private watchOutside(): () => void {
    // Scroll events of inner nodes do not bubble, so the container can see them only in the
    // capture phase.
    const options = { capture: true, passive: true };
    const types = ['scroll', 'touchstart', 'mousedown'];
    const container = appContainer();
    const onEvent = ({ target }: Event): void => {
      if (!this.wrapper.contains(target as Node)) this.openMenu(false);
    };
    for (const type of types) container.addEventListener(type, onEvent, options);
    // The function returned is kept as `stopWatching`; tying it to the row also removes the
    // listeners when the row goes while open.
    return owned(this.row, () => {
      for (const type of types) container.removeEventListener(type, onEvent, options);
    });
  }

  /** Removes every trace of a slide. */
  reset(): void {
    // Also called directly when a slide is broken off, so it stops a pending reset and the outside
    // watch itself.
    this.stopReset?.();
    this.open?.stopWatching();
    this.open = undefined;
    this.forget();
    Object.assign(this.row.domObj.style, { transform: '', transition: '' });
    const sides = ['left', 'right'].flatMap((side) => [`active-options-${side}`, `active-swipe-${side}`]);
    this.wrapper.classList.remove('active-slide', ...sides);
  }
}
