import IScroll from 'iscroll/build/iscroll-probe.js';

/** The scroller of the library, with what it does not do: tell every move, keep to a speed, end one movement with the next. */

const { utils } = IScroll;
const { momentum } = utils;

/** px a millisecond, for the scroller that is being let go. */
let speedLimit = Infinity;

utils.momentum = (current, start, ms, ...limits) =>
  momentum(current, start, Math.max(ms, Math.abs(current - start) / speedLimit), ...limits);

export class TouchScroller extends IScroll {
  /** Told of every change of the position. */
  declare onMove?: () => void;
  /** Told when the user lets go of content that has been moved. */
  declare onRelease?: () => void;
  declare private movement?: object | undefined;
  declare private returns?: boolean;
  declare private isMeasuring?: boolean;
  declare private contentWidth?: number;

  /** The content goes back to its edge by itself. */
  get isReturning(): boolean {
    return Boolean(this.returns && this.isAnimating);
  }

  /** The content's box is as wide as the frame, whatever stands in it side by side. The library sets this as it measures. */
  get scrollerWidth(): number | undefined {
    return this.contentWidth;
  }
  set scrollerWidth(width: number) {
    this.contentWidth = this.options['scrollX'] ? Math.max(width, this.scroller.scrollWidth) : width;
  }

  /** Goes to the place, or to the edge before it. */
  moveTo(x: number, y: number, ms = 0): void {
    const left = Math.min(Math.max(x, this.maxScrollX), 0);
    this.scrollTo(left, Math.min(Math.max(y, this.maxScrollY), 0), ms);
  }

  override scrollTo(x: number, y: number, ms?: number): void {
    this.movement = undefined;
    this.isAnimating = this.returns = false;
    super.scrollTo(x, y, ms);
  }

  override _translate(x: number, y: number): void {
    const hasMoved = x !== this.x || y !== this.y;
    super._translate(x, y);
    if (hasMoved) this.onMove?.();
  }

  override _animate(x: number, y: number, ms: number, ease: (part: number) => number): void {
    const { x: fromX, y: fromY } = this;
    const start = performance.now();
    const movement = (this.movement = {});
    this.isAnimating = true;
    const step = (now: number): void => {
      if (this.movement !== movement || !this.isAnimating) return; // another one, or a finger, has taken over
      const part = Math.min(Math.max(now - start, 0) / ms, 1);
      const way = part === 1 ? 1 : ease(part);
      this._translate(fromX + (x - fromX) * way, fromY + (y - fromY) * way);
      if (part < 1) requestAnimationFrame(step);
      else {
        this.isAnimating = false;
        this.resetPosition(this.options['bounceTime'] as number);
      }
    };
    requestAnimationFrame(step);
  }

  /** Content that grows or shrinks while it moves goes on moving. */
  override refresh(): void {
    const { options, scroller } = this;
    if (options['snapTo']) {
      // What is snapped to may come later; while there is nothing, each screenful is a page.
      const nodes = scroller.querySelectorAll(String(options['snapTo']));
      options['snap'] = nodes.length ? nodes : true;
    }
    this.isMeasuring = Boolean(this.initiated || this.isAnimating);
    super.refresh();
    this.isMeasuring = false;
  }

  override resetPosition(ms?: number): boolean {
    if (this.isMeasuring) return false;
    this.returns = super.resetPosition(ms);
    return this.returns;
  }

  override _end(event: Event): void {
    const wasHeld = this.initiated;
    speedLimit = Number(this.options['maxSpeed']) || Infinity;
    super._end(event);
    speedLimit = Infinity;
    if (wasHeld && !this.initiated && this.moved) this.onRelease?.();
  }

  override destroy(): void {
    this.movement = undefined;
    super.destroy();
  }
}
