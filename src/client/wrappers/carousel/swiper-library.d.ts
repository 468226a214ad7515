/** The parts of the slider library that we use. Its own types don't tell of this file, which has all its modules. */
declare module 'swiper/swiper-bundle.cjs.js' {
  /** Absent as long as the module is off. */
  interface Switched {
    enabled?: boolean;
    running?: boolean;
  }
  export default class Swiper {
    constructor(node: HTMLElement, parameters: Record<string, unknown>);
    readonly params: Record<string, any>;
    /** The copies of a loop included. */
    readonly slides: ArrayLike<HTMLElement>;
    readonly wrapperEl: HTMLElement;
    readonly activeIndex: number;
    /** Absent before the first change. */
    readonly previousIndex?: number;
    /** Without the copies. */
    readonly realIndex: number;
    readonly autoplay: Switched & { start(): void; stop(): void };
    readonly zoom: Switched & { in(): void; out(): void; toggle(): void };
    allowTouchMove: boolean;
    on(event: string, listener: (swiper: Swiper, event: Event) => void): void;
    slideNext(ms?: number): void;
    slidePrev(ms?: number): void;
    /** Counts without the copies. */
    slideToLoop(index: number, ms?: number): void;
    appendSlide(node: HTMLElement): void;
    removeSlide(index: number): void;
    update(): void;
    loopCreate(): void;
    loopDestroy(): void;
    loopFix(): void;
    destroy(deletesInstance: boolean, cleansStyles: boolean): void;
  }
}
