import type { AnimationState, PlayedAnimation } from '../../../shared/wire/animation.ts';
import type { Element, PropertySet } from '../element/element.ts';
import { Client } from '../namespace.ts';
import { effects } from './effects.ts';
import { Transition, type Styles } from './transition.ts';

/** An animation as widgets play it: they may want to know of its ends themselves. */
export interface ClientPlayedAnimation extends PlayedAnimation {
  /** Called at each step's end in place of the report to the server. */
  endcallback?: () => void;
}

const stylePrefix = 'style_';
const bounce = 'cubic-bezier(0, 1.8, 1, 1.8)';

/** Inside a step every key is a style, with or without the prefix. */
const stylesOf = (state: AnimationState | '' | undefined): Styles =>
  Object.fromEntries(
    Object.entries(state || {}).map(([key, value]) => [key.replace(/^style_/, ''), value as string]),
  );

/** Plays the steps of an animation on an element, one after another. The ready-made effects are static operations too. */
export class ClientAnimation {
  static readonly statusMap = { ONGOING: 'o', STOPPED: 's' } as const;

  readonly animationDef: ClientPlayedAnimation;
  readonly element: Element;
  currentSegment = -1;
  /** Passes still to run, with the present one. */
  currentRepetition = 1;
  status: 'o' | 's' = 's';
  reverted = false;
  private transition: Transition | undefined;

  constructor(definition: ClientPlayedAnimation, element: Element) {
    this.animationDef = definition;
    this.element = element;
  }

  play(revert = false): void {
    const { segments, repetitions = 1, startingState } = this.animationDef ?? {};
    if (this.status === 'o' || !segments?.length) return;
    this.currentRepetition = repetitions;
    this.reverted = revert;
    this.currentSegment = revert ? segments.length - 1 : 0;
    if (startingState) this.setState(startingState);
    this.status = 'o';
    this.executeCSS(revert);
  }

  /** Ends at once, with the end values of the running step. */
  stop(): void {
    if (this.status === 's') return;
    this.clearCSS();
    this.status = 's';
    if (this.endStep() || this.transition) return; // it had ended, or whoever heard of the end has played it anew
    const next = this.currentSegment;
    this.rest();
    this.element.onEndAnimation(next, false, true);
  }

  pause(): void {
    this.transition?.pause();
  }
  resume(): void {
    this.transition?.resume();
  }

  /** Puts the element back to the start values. */
  reset(): void {
    this.stop();
    const { segments = [] } = this.animationDef;
    for (const { from } of [...segments].reverse()) if (from) this.setState(from);
  }

  /** Applies a state as an update of the element's properties. */
  setState(state: AnimationState): void {
    const set: PropertySet = {};
    const style: PropertySet = {};
    for (const [key, value] of Object.entries(state)) {
      if (key.startsWith(stylePrefix)) style[key.slice(stylePrefix.length)] = value;
      else set[key] = value;
    }
    if (Object.keys(style).length) set['style'] = style;
    this.element.updateElement({ ...set, fromanim: true });
  }

  /** Starts the current step. */
  executeCSS(revert: boolean): void {
    const {
      from,
      to,
      duration = 0,
      delay = 0,
      easing = 'linear',
    } = this.animationDef.segments![this.currentSegment]!;
    const [start, end] = revert ? [to, from] : [from, to];
    const timing = { duration, delay, easing: easing === 'bounce' ? bounce : easing };
    const node = this.element.getRootObject();
    this.clearCSS();
    this.transition = new Transition(node, stylesOf(start), stylesOf(end), timing, () => this.endFunction());
  }

  /** The current step has ended: goes on, or ends the animation. */
  endFunction(): void {
    this.clearCSS();
    // Whoever hears of the end may have stopped the animation, or played it anew.
    if (!this.endStep() && this.status === 'o' && !this.transition) this.executeCSS(this.reverted);
  }

  clearCSS(): void {
    this.transition?.clear();
    this.transition = undefined;
  }

  /** Counts and reports the step's end; true when the animation has ended with it. */
  private endStep(): boolean {
    const { id, endcallback, segments } = this.animationDef;
    const ended = this.currentSegment;
    const last = segments!.length - 1;
    const passEnds = ended === (this.reverted ? 0 : last);
    // An element that has left the page has nothing more to show.
    if (passEnds && (this.currentRepetition <= 1 || !this.element.getRootObject().isConnected)) {
      this.complete();
      return true;
    }
    if (passEnds) {
      this.currentRepetition--;
      this.currentSegment = this.reverted ? last : 0;
    } else this.currentSegment += this.reverted ? -1 : 1;
    if (endcallback) endcallback();
    else this.element.onEndAnimation(ended, false, false, id);
    return false;
  }

  private complete(): void {
    const { id, finalState, autoreset, endcallback } = this.animationDef;
    this.rest();
    if (finalState) this.setState(finalState);
    if (autoreset) this.reset();
    if (endcallback) endcallback();
    else this.element.onEndAnimation(-1, true, false, id);
  }

  private rest(): void {
    this.status = 's';
    this.currentSegment = -1;
    this.currentRepetition = 1;
  }
}
Client['ClientAnimation'] = Object.assign(ClientAnimation, effects);
