import type { Page } from 'playwright-core';
import type { EnginePage } from './engine-page.ts';

/** Gestures on a browser's page, and when it is ready for the next one. */

/** Moves one finger over the page, from the first place to the last, a step each `pause` milliseconds. */
export async function swipe(page: Page, places: [x: number, y: number][], pause = 0): Promise<void> {
  const session = await page.context().newCDPSession(page);
  for (const [at, [x, y]] of places.entries()) {
    const type = at ? 'touchMove' : 'touchStart';
    await session.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x, y }] });
    if (pause) await page.waitForTimeout(pause);
  }
  await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await session.detach();
}

/**
 * Waits until what the page has put off by up to `ms` has run, and nothing moves any more. The page's own timer counts, so
 * a slow machine only takes longer.
 */
export const cameToRest = (page: Pick<EnginePage, 'evaluate'>, ms = 0): Promise<void> =>
  page.evaluate(async (delay) => {
    await new Promise((passed) => requestAnimationFrame(() => setTimeout(passed, delay)));
    await Promise.allSettled(document.getAnimations().map(({ finished }) => finished));
  }, ms);

/** Waits until a popup that has just opened takes presses. */
export const takesPresses = (page: Pick<EnginePage, 'evaluate'>): Promise<void> => cameToRest(page, 400);

/** Moves one finger sideways along `y`; at the end a second one comes beside it, and both go together. */
export const swipeWithSecondFinger = (page: Page, xs: number[], y: number): Promise<void> =>
  page.evaluate(
    ([places, clientY]) => {
      const target = document.elementFromPoint(places[0]!, clientY)!;
      const send = (type: string, ...fingers: number[]): void => {
        const all = fingers.map((clientX, identifier) => new Touch({ identifier, target, clientX, clientY }));
        const touches = type === 'touchend' ? [] : all;
        target.dispatchEvent(new TouchEvent(type, { bubbles: true, touches, changedTouches: all }));
      };
      places.forEach((x, at) => send(at ? 'touchmove' : 'touchstart', x));
      for (const type of ['touchstart', 'touchend']) send(type, places.at(-1)!, places.at(-1)! + 40);
    },
    [xs, y] as const,
  );
