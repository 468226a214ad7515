import type { Element } from '../runtime/element/element.ts';
import { reportFault } from '../runtime/element/report-fault.ts';

/** Tells when a picture does not load. Until one does, a quiet field stands for it, where browsers draw a torn one. */
export function noteMissing(widget: Element, image: HTMLImageElement): void {
  image.addEventListener('error', () => {
    const { src } = image;
    if (!src) return;
    image.dataset['missing'] = '';
    reportFault(widget, `A picture did not load: ${src.slice(0, 200)}`);
  });
  image.addEventListener('load', () => delete image.dataset['missing']);
}
