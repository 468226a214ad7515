import { pointOf } from '../../runtime/pointer.ts';
import { hapticFeedback } from '../haptics.ts';
import { make } from '../../ui/make.ts';
import { Ion } from '../platform.ts';
import { registerPointerEvents } from '../pointer.ts';
import * as wheels from './wheel.ts';
import type { Step, Wheel } from './wheel.ts';

/** One wheel of a picker in the page. */

export interface WheelOptions {
  /** What the wheel chooses, for screen readers. */
  name: string;
  texts: string[];
  /** CSS length. */
  minWidth: string;
  /** Another option has come to rest in the middle. */
  onChange(): void;
}

/** Milliseconds between two ticks of the phone. */
const tickEvery = 50;

/** How many options the keys go on. */
const steps: Record<string, number> = {
  ArrowUp: 1,
  ArrowDown: -1,
  PageUp: 5,
  PageDown: -5,
  Home: -Infinity,
  End: Infinity,
};

export class WheelView {
  readonly node: HTMLElement;
  /** The option in the middle. */
  position = 0;
  private readonly options: WheelOptions;
  private readonly buttons: HTMLButtonElement[];
  private wheel: Wheel = { offset: 0, size: 0, first: 0, last: 0, velocity: 0, isClick: false };
  private rolls = false;
  private frame = 0;
  private allowed: boolean[] = [];
  /** The option that came to rest last. */
  private settled = 0;
  private lastTick = 0;

  constructor(options: WheelOptions) {
    this.options = options;
    this.buttons = options.texts.map((text, place) => this.drawOption(text, place));
    const list = make('div', 'picker-opts', ...this.buttons);
    list.ariaHidden = 'true';
    this.node = make('div', 'picker-col', list);
    this.node.style.minWidth = options.minWidth;
    this.node.tabIndex = 0;
    this.node.role = 'spinbutton';
    this.node.ariaLabel = options.name;
    this.node.addEventListener('keydown', (event) => this.onKeyDown(event));
    registerPointerEvents(this.node, undefined, this, false, 'pm pe po');
  }

  private drawOption(text: string, place: number): HTMLButtonElement {
    const button = make('button', 'picker-opt picker-opt-default', make('span', 'button-inner', text));
    button.type = 'button';
    button.tabIndex = -1;
    button.addEventListener('click', () => {
      if (this.wheel.isClick && !this.rolls) this.play(wheels.select(this.wheel, place, 250));
    });
    return button;
  }

  /** Takes over which options may be chosen and goes to the one that is; a wheel in motion comes to its end first. */
  show(position: number, allowed: boolean[], duration: number): void {
    if (!this.allowed.length) this.position = position;
    this.allowed = allowed;
    this.settled = position;
    this.wheel = {
      ...this.wheel,
      size: this.buttons[0]?.offsetHeight ?? 0,
      first: Math.max(allowed.indexOf(true), 0),
      last: Math.max(allowed.lastIndexOf(true), 0),
    };
    if (this.rolls || this.wheel.press) this.draw(this.wheel.offset, 0);
    else this.play(wheels.select(this.wheel, position, duration));
  }

  /** Ends every movement. */
  stop(): void {
    cancelAnimationFrame(this.frame);
    this.rolls = false;
  }

  private play({ wheel, offset, duration, settles, rolls }: Step): void {
    this.stop();
    this.wheel = wheel;
    this.rolls = rolls;
    if (rolls) this.frame = requestAnimationFrame(() => this.play(wheels.roll(this.wheel)));
    this.draw(offset, duration);
    if (!settles || this.position === this.settled) return;
    this.settled = this.position;
    this.options.onChange();
  }

  private draw(offset: number, duration: number): void {
    const { size } = this.wheel;
    const last = this.buttons.length - 1;
    // Without a height the wheel is out of sight, and stays where it was: a change would redraw it for ever.
    const position = size ? Math.max(Math.min(wheels.optionAt(offset, size), last), 0) : this.position;
    if (position !== this.position) this.tick();
    this.position = position;
    this.node.ariaValueNow = String(position);
    this.node.ariaValueText = this.options.texts[position] ?? '';
    for (const [place, button] of this.buttons.entries()) {
      const { transform, isSeen } = placeOption(place * size + offset, size);
      const { style, classList } = button;
      if (style.transform !== transform) style.transform = transform;
      style.transitionDuration = isSeen ? `${duration}ms` : '0ms';
      classList.toggle('picker-opt-selected', place === position);
      classList.toggle('picker-opt-disabled', !this.allowed[place]);
    }
  }

  private tick(): void {
    const now = Date.now();
    if (now - this.lastTick <= tickEvery) return;
    this.lastTick = now;
    hapticFeedback({ type: 'gestureSelection', style: 'changed' });
  }

  // ---- What the user does ----

  pointerStart(event: Event): void {
    this.stop();
    this.wheel = wheels.press(this.wheel, sampleOf(event));
  }
  pointerMove(event: Event): void {
    takeOver(event);
    const step = wheels.move(this.wheel, sampleOf(event));
    if (step) this.play(step);
  }
  pointerEnd(event: Event): void {
    const step = wheels.release(this.wheel, sampleOf(event));
    if (!step) return;
    if (step.rolls) takeOver(event); // else a click may follow
    this.play(step);
  }
  pointerOut(event: Event): void {
    const { relatedTarget } = event as MouseEvent;
    if (!this.node.contains(relatedTarget as Node | null)) this.pointerEnd(event);
  }

  private onKeyDown(event: KeyboardEvent): void {
    const step = steps[event.key];
    if (!step) return;
    event.preventDefault();
    const { first, last } = this.wheel;
    const position = Math.max(Math.min(this.position + step, last), first);
    this.play(wheels.select(this.wheel, position, 150));
  }
}

const sampleOf = (event: Event): { y: number; time: number } => ({
  y: pointOf(event).y,
  time: event.timeStamp,
});

function takeOver(event: Event): void {
  if (event.cancelable) event.preventDefault();
  event.stopPropagation();
}

/** An option at that distance from the middle: on the face of a wheel, or in a flat list. */
function placeOption(distance: number, size: number): { transform: string; isSeen: boolean } {
  if (Ion.platform === 'ios') {
    const tilt = distance * -0.46;
    const isSeen = Math.abs(tilt) <= 90;
    const transform = isSeen
      ? `rotateX(${tilt}deg) translate3d(0px, 0px, 90px)`
      : 'rotateX(0deg) translate3d(-9999px, 0px, 90px)';
    return { transform, isSeen };
  }
  const isSeen = Math.abs(distance) <= 4 * size;
  return { transform: `rotateX(0deg) translate3d(0px, ${isSeen ? distance : -9999}px, 0px)`, isSeen };
}
