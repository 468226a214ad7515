import { publish } from '../namespace.ts';

/** The state of an element at one end of a step: "style_opacity" sets a style entry, any other key a property. */
export type AnimationState = Record<string, unknown>;

/** An animation that app code builds and plays on an element. It travels as its JSON text. */
export class Animation {
  name = '';
  /** Passes over the segments. */
  repetitions = 1;
  /** Puts the element back to the start values after the end. */
  autoreset = false;
  segments: AnimationSegment[] = [];
}

export class AnimationSegment {
  from: AnimationState | '' = '';
  to: AnimationState | '' = '';
  duration = 250;
  delay = 0;
  /** A CSS timing function or "bounce". */
  easing = 'linear';
}

publish('Animation', Animation);
publish('AnimationSegment', AnimationSegment);
