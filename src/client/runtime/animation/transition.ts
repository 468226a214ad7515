import { dashed } from '../style-names.ts';

/**
 * CSS transitions of some styles of a node. Several animations may move one node, so each writes the timing of its own
 * styles only: the node's lists of transition properties hold what all of them need.
 */

export interface Timing {
  duration: number;
  delay: number;
  easing: string;
}

export type Styles = Record<string, string | number>;

/** The timing of each style of a node that moves, by name. */
const timings = new WeakMap<HTMLElement, Map<string, Timing>>();

/** A name that is no timing function, as other tools have them, gives the page's default. */
const curve = ({ easing }: Timing): string =>
  CSS.supports('transition-timing-function', easing) ? easing : 'ease';

function writeLists({ style }: HTMLElement, running: Map<string, Timing>): void {
  const all = [...running.values()];
  style.transitionProperty = [...running.keys()].map(dashed).join(', ');
  style.transitionDuration = all.map(({ duration }) => `${duration}ms`).join(', ');
  style.transitionTimingFunction = all.map(curve).join(', ');
  const delayed = all.some(({ delay }) => delay > 0);
  style.transitionDelay = delayed ? all.map(({ delay }) => `${delay}ms`).join(', ') : '';
}

/** Transitions that are to begin together. */
let gathered: Transition[] | undefined;

/** Starts all transitions that the code makes at its end: the page then takes in their start values in one go. */
export function beginTogether(code: () => void): void {
  const all: Transition[] = (gathered = []);
  try {
    code();
  } finally {
    gathered = undefined;
    begin(all);
  }
}

/** The page has to know the start values before it can move from them, and asking for what moves tells it. */
function begin(transitions: Transition[]): void {
  const others = transitions.map(({ node }) => new Set(node.getAnimations()));
  for (const transition of transitions) transition.goToEnd();
  transitions.forEach((transition, at) => transition.follow(others[at]!));
}

/** Moves styles of a node from a start to an end, and says when they are there. */
export class Transition {
  readonly node: HTMLElement;
  private readonly to: Styles;
  private readonly timing: Timing;
  private readonly names: string[];
  private readonly ended: () => void;
  private moving: Animation[] = [];
  private timer: number | undefined;
  private paused = false;
  /** Milliseconds to the end, counted from `since`. */
  private left: number;
  private since: number;

  constructor(node: HTMLElement, from: Styles, to: Styles, timing: Timing, ended: () => void) {
    this.node = node;
    this.to = to;
    this.names = Object.keys({ ...from, ...to });
    this.timing = timing;
    this.ended = ended;
    this.left = timing.duration + timing.delay;
    this.since = performance.now();
    this.setTiming({ duration: 0, delay: 0, easing: 'linear' });
    Object.assign(node.style, from);
    if (gathered) gathered.push(this);
    else begin([this]);
  }

  goToEnd(): void {
    this.setTiming(this.timing);
    Object.assign(this.node.style, this.to);
    this.since = performance.now();
  }
  /** @param others what has moved the node before */
  follow(others: Set<Animation>): void {
    this.awaitEnd(this.node.getAnimations().filter((animation) => !others.has(animation)));
  }

  private setTiming(timing: Timing): void {
    const running = timings.get(this.node) ?? new Map<string, Timing>();
    timings.set(this.node, running);
    for (const name of this.names) running.set(name, timing);
    writeLists(this.node, running);
  }

  private awaitEnd(moving: Animation[]): void {
    this.moving = moving;
    if (!moving.length) return this.awaitTime();
    void Promise.allSettled(moving.map(({ finished }) => finished)).then((outcomes) => {
      if (this.moving !== moving) return;
      if (outcomes.every(({ status }) => status === 'fulfilled')) return this.ended();
      this.moving = []; // its node was hidden, or another animation has taken the style over
      this.awaitTime();
    });
  }

  /** Where nothing moves, the page reports no end. */
  private awaitTime(): void {
    if (this.paused) return;
    this.timer = window.setTimeout(this.ended, this.left - (performance.now() - this.since));
  }

  pause(): void {
    if (this.paused) return;
    this.paused = true;
    this.left -= performance.now() - this.since;
    clearTimeout(this.timer);
    for (const animation of this.moving) animation.pause();
  }

  resume(): void {
    if (!this.paused) return;
    this.paused = false;
    this.since = performance.now();
    if (!this.moving.length) this.awaitTime();
    for (const animation of this.moving) animation.play();
  }

  /** Ends the movement: the node has its end values at once, and nothing is reported. */
  clear(): void {
    for (const animation of this.moving) animation.cancel(); // a transition that has begun outlives its timing
    this.moving = [];
    clearTimeout(this.timer);
    const running = timings.get(this.node)!;
    for (const name of this.names) if (running.get(name) === this.timing) running.delete(name);
    writeLists(this.node, running);
  }
}
