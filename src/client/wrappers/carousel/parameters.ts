import type { Swiper } from '../../../shared/widgets/wrappers/swiper.ts';
import type { LibraryOptions } from '../../ui/library-options.ts';

/** From properties of the carousel to parameters of the slider library. Pure. */

/** Properties whose names and values the library knows. */
export const sameNames = [
  'spaceBetween',
  'slidesPerColumn',
  'slidesPerGroup',
  'centeredSlides',
  'freeMode',
  'slideToClickedSlide',
  'mousewheel',
  'grabCursor',
  'loop',
  'effect',
  'autoHeight',
  'zoom',
] as const;

type Translated = Pick<Swiper, 'vertical' | 'slidesPerView' | 'keyboard' | 'autoPlayDelay'>;

export const translations: { readonly [N in keyof Translated]: (value: Translated[N]) => LibraryOptions } = {
  vertical: (on) => ({ direction: on ? 'vertical' : 'horizontal' }),
  slidesPerView: (count) => ({ slidesPerView: count || 'auto' }),
  keyboard: (enabled) => ({ keyboard: { enabled } }),
  autoPlayDelay: (delay) => ({ autoplay: delay ? { delay } : false }),
};

/** What an app has said about one of the library's modules stays, but for what the carousel decides. */
const moduleOf = (parameters: LibraryOptions, name: string): LibraryOptions => {
  const given = parameters[name];
  return typeof given === 'object' && given ? (given as LibraryOptions) : {};
};

export const navigation = (
  parameters: LibraryOptions,
  prevEl: HTMLElement,
  nextEl: HTMLElement,
): LibraryOptions => ({
  ...moduleOf(parameters, 'navigation'),
  prevEl,
  nextEl,
});

export function pagination(
  parameters: LibraryOptions,
  el: HTMLElement,
  type: Swiper['pagination'],
): LibraryOptions {
  const isDynamic = type === 'dynbullets';
  const dots = { type: isDynamic ? 'bullets' : type, dynamicBullets: isDynamic };
  return { clickable: true, ...moduleOf(parameters, 'pagination'), ...dots, el };
}

export const scrollbar = (parameters: LibraryOptions, el: HTMLElement): LibraryOptions => ({
  draggable: true,
  snapOnRelease: true,
  ...moduleOf(parameters, 'scrollbar'),
  el,
});
