/**
 * Animations, which travel as JSON text: those that "playAnimation" and "revertAnimation" play at once, and those that
 * wait for their trigger in the list `animations` of an element's definition.
 */

/** A key "style_opacity" sets that entry of the element's style, any other key the property of that name. */
export type AnimationState = Record<string, unknown>;

/** One step, from a start to an end. Steps built on the server have the empty text where they set nothing. */
export interface AnimationStep {
  from?: AnimationState | '';
  to?: AnimationState | '';
  /** Milliseconds, like the delay. */
  duration?: number;
  delay?: number;
  /** A CSS timing function or "bounce". */
  easing?: string;
}

export interface PlayedAnimation {
  /** Comes back with each "onEndAnimation". */
  id?: string;
  segments?: AnimationStep[];
  /** Passes over the segments. */
  repetitions?: number;
  startingState?: AnimationState;
  finalState?: AnimationState;
  /** Puts the start values back after the end. */
  autoreset?: boolean;
}

/** A ready-made effect and what starts it. `from` and `to` are values of the effect: an opacity, a scale, a side. */
export interface TriggeredAnimation {
  id?: string;
  /** "hover", "active", "click", "dblclick", "enter", "exit", "remove", "change", "changeprop", "scroll"; widgets add their own. */
  trigger: string;
  /** "slide", "fade", "zoom", "flip", "expand", "change", "custom", "ripple" or "class". */
  type: string;
  /** The element that moves; absent or "this" for the one that was triggered. */
  target?: string;
  /** An "enter" that also plays when the element leaves. */
  autoreverse?: boolean;
  /** Takes the traces of the effect away at its end. */
  restore?: boolean;
  from?: string | number;
  to?: string | number;
  duration?: number;
  delay?: number;
  easing?: string;

  // slide
  movelength?: string;
  startPosition?: string;
  // zoom
  axis?: string;
  // flip
  origin?: string;
  rotation?: string;
  // expand
  expanddirection?: string;
  // change
  property?: string;
  // custom
  segments?: AnimationStep[];
  // class
  addclasses?: string;
  removeclasses?: string;
  // ripple and recolor
  color?: string;
  radius?: number;
  // changeprop
  prop?: string;
}
