/*
 * Moves two pages side by side with one animation each, of the same duration and easing. The
 * entering page alone carries the end callback, which cleans up both.
 */
import type { TriggeredAnimation } from '../../../shared/wire/animation.ts';
import type { IonTab } from './tab.ts';

const place = (x: string) => ({ style_transform: `translate3d(${x}, 0px, 0px)` });

/** Slides a page out and another one in. The result does that at once; either way the end is told once. */
export function slidePages(
  leaving: IonTab,
  entering: IonTab,
  isForward: boolean,
  { duration = 250, easing = 'ease' }: TriggeredAnimation,
  done: () => void,
): () => void {
  const pages = [leaving, entering];
  const { activeElement } = document;
  if (pages.some(({ domObj }) => domObj.contains(activeElement))) (activeElement as HTMLElement).blur();
  // Forward, the entering page goes from 100% to 0 while the leaving one goes from 0 to -100%;
  // backward the signs are swapped.
  const [before, behind] = isForward ? ['100%', '-100%'] : ['-100%', '100%'];
  const play = (page: IonTab, from: string, to: string, endcallback?: () => void): void =>
    page.playAnimation({
      segments: [{ from: place(from), to: place(to), duration, easing }],
      endcallback,
    });
  // A page with display none would have no box to slide in.
  entering.domObj.style.display = '';
  play(leaving, '0px', behind);
  play(entering, before, '0px', () => {
    for (const { domObj } of pages) domObj.style.transform = '';
    done();
  });
  return () => pages.forEach((page) => page.stopAnimation());
}
