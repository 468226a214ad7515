import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { describeInChromium } from '../setup/chromium.ts';
import { enter, press, settled, shown } from '../setup/fingers.ts';
import { useHost } from '../setup/host.ts';
import { openRecorder, save } from './host.ts';

describeInChromium('the recorder with the design stand-in', () => {
  const host = useHost('dist/example', { DESIGN: 'true' });

  /** While the recording is halted a veil over the app takes the press. */
  async function tag(page: Page, node: Locator): Promise<void> {
    await settled(page.frames()[1]!);
    await page.getByTitle('Pause').click();
    const box = (await node.boundingBox())!;
    await page.mouse.click(box.x + 10, box.y + 10);
    await page.getByText('Confirm').click();
    await page.getByTitle('Play').click();
  }

  test('keeps what is done and tagged, and shows at the replay whether it is found again', async () => {
    const reader = await host.visit();
    await press(reader.getByLabel('New book'));
    await enter(reader.getByLabel('Title'), 'Emma');
    await press(shown(reader, 'Save'));
    await shown(reader, 'Emma').waitFor();

    const design = await host.visit({ viewport: { width: 1000, height: 800 } });
    await design.goto(new URL('client/design.html', host.address).href);
    const { page, app } = await openRecorder(design, 'Record a test');
    await page.getByText('Start recording').click();
    await press(shown(app, 'Emma'));
    await shown(app, 'Delete').waitFor();
    await tag(page, app.getByRole('heading', { name: 'Book', exact: true }));
    await press(shown(app, 'Delete'));
    await app.locator('ion-alert').waitFor();
    await tag(page, app.locator('.alert-wrapper'));
    await expect.poll(() => app.locator('.markablearea').count()).toBe(0);
    await save(page);

    const found = async (mark: string): Promise<string> => {
      const { page: shown, app: replayed } = await openRecorder(design, 'Replay it');
      await shown.getByText('Start test').click();
      await replayed.locator('.mark-selected:not(.error)', { hasText: 'Book' }).waitFor();
      await replayed.locator(`.alert-wrapper.mark-selected${mark}`).waitFor();
      const end = shown.locator('#endReplayPopupResults');
      await end.waitFor();
      return end.innerText();
    };
    expect(await found(':not(.error)')).toBe('Test executed. 0 errors detected.');
    await design.evaluate(() => {
      localStorage['recorded-test'] = localStorage['recorded-test'].replace('Delete this', 'Keep this');
    });
    expect(await found('.error')).toBe('Test executed. 1 error detected.');
    const [failure] = await design.locator('#failures li').allInnerTexts();
    expect(failure).toMatch(
      /^Step \d+ of \d+, .*popup\ncontent: ".*Keep this.*" expected, ".*Delete this.*" found$/,
    );
  });
});
