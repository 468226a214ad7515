/** The scroller brings no types; these are the parts in use, inner ones included. */
declare module 'iscroll/build/iscroll-probe.js' {
  type Ease = (part: number) => number;
  type Momentum = (
    current: number,
    start: number,
    ms: number,
    end: number,
    size: number,
    deceleration?: number,
  ) => { destination: number; duration: number };
  export default class IScroll {
    static utils: { momentum: Momentum };
    constructor(frame: HTMLElement, options: Record<string, unknown>);
    readonly options: Record<string, any>;
    readonly scroller: HTMLElement;
    readonly x: number;
    readonly y: number;
    /** Negative numbers: the most that the content can go up and to the left. */
    readonly maxScrollX: number;
    readonly maxScrollY: number;
    /** The last move: -1 away from the top, 1 towards the end, 0 none. */
    readonly directionY: number;
    readonly moved: boolean;
    /** Not 0 while a finger or a mouse button is down. */
    readonly initiated: number;
    isAnimating: boolean;
    /** Missing without `snap`. */
    readonly pages?: unknown[][];
    scrollTo(x: number, y: number, ms?: number): void;
    goToPage(x: number, y: number): void;
    next(): void;
    prev(): void;
    refresh(): void;
    destroy(): void;
    resetPosition(ms?: number): boolean;
    _end(event: Event): void;
    _translate(x: number, y: number): void;
    _animate(x: number, y: number, ms: number, ease: Ease): void;
  }
}
