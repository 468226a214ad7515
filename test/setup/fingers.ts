import type { Frame, FrameLocator, Locator, Page } from 'playwright-core';
import { takesPresses } from './gestures.ts';

/** What somebody does on a mobile screen, at the pace at which it takes that. */

/** Waits until a page takes taps: it does not while it moves or scrolls, nor just afterwards, nor when a popup has just opened. */
export async function settled(page: Page | Frame): Promise<void> {
  await takesPresses(page);
  await page.waitForFunction('!Client.mainFrame.isClickPrevented()');
}

/** The page or the frame that an element stands in. */
const frameOf = async (target: Locator): Promise<Frame> =>
  (await (await target.elementHandle())!.ownerFrame())!;

/** The first element with this text that somebody can see. */
export const shown = (page: Page | Frame | FrameLocator, text: string | RegExp): Locator =>
  page.getByText(text, { exact: true }).locator('visible=true').first();

/** Taps something as soon as that counts. */
export async function press(target: Locator): Promise<void> {
  await target.scrollIntoViewIfNeeded();
  await settled(await frameOf(target));
  await target.click();
}

/** Types into a field. A page is there before anybody sees it: what is typed into it then goes nowhere. */
export async function enter(field: Locator, text: string): Promise<void> {
  await settled(await frameOf(field));
  await field.fill(text);
}

/** Chooses one of a field's values. */
export async function select(page: Page | Frame, label: string, value: string): Promise<void> {
  await press(page.getByLabel(label).locator('visible=true').first());
  const list = page.locator('ion-alert');
  await press(list.getByText(value, { exact: true }));
  await press(list.locator('button').last());
  await list.waitFor({ state: 'detached' });
}
