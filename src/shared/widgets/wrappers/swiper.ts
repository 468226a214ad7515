import type { Waiting } from '../../coroutine.ts';
import type { Common } from '../common.ts';
import type { LibraryOptions } from './gmap.ts';

/** A carousel: each child is a slide. */
export interface Swiper extends Common {
  /** Parameters of the slider library, as a record or its JSON text. They replace all others, with the next of these. */
  options: LibraryOptions | string;
  navigation: boolean;
  pagination: 'none' | 'bullets' | 'dynbullets' | 'fraction' | 'progressbar';
  scrollbar: boolean;
  vertical: boolean;
  /** px. */
  spaceBetween: number;
  /** 0: as many as fit. */
  slidesPerView: number;
  slidesPerColumn: number;
  slidesPerGroup: number;
  centeredSlides: boolean;
  freeMode: boolean;
  slideToClickedSlide: boolean;
  mousewheel: boolean | LibraryOptions;
  keyboard: boolean;
  grabCursor: boolean;
  loop: boolean;
  effect: 'slide' | 'fade' | 'cube' | 'coverflow' | 'flip';
  /** ms between two slides; 0 for none by itself. */
  autoPlayDelay: number;
  autoHeight: boolean;
  /** Images are zoomed that stand in a node of the class "swiper-zoom-container". */
  zoom: boolean | LibraryOptions;
  disabled: boolean;
  /** The slide in view. */
  index: number;
  /** The slide is that of a row. Another look leaves it there, while a carousel of its own begins anew. */
  overColumn: boolean;
}

export interface SwiperOperations {
  /** `speed` in ms, here and below. */
  slideNext(speed?: number): void;
  slidePrev(speed?: number): void;
  slideTo(index: number, speed?: number): void;
  /** Reads slides and sizes again. */
  update(): void;
  zoomIn(): void;
  zoomOut(): void;
  zoomToggle(): void;
  setMaxZoom(index: number, zoom: number): void;
  startAutoplay(): void;
  stopAutoplay(): void;
  isAutoplayRunning(): Waiting<boolean>;
}

/** What the event "onChange" tells: the slide, and the places among all nodes, copies of a loop included. */
export interface SlideChange {
  realIndex: number;
  activeIndex: number;
  previousIndex: number;
}
