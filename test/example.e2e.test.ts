import { expect, test } from 'vitest';
import { describeInChromium } from './setup/chromium.ts';
import { enter, press, shown } from './setup/fingers.ts';
import { useHost } from './setup/host.ts';

describeInChromium('the example', () => {
  const app = useHost('dist/example');

  test.each([
    ['in a browser', 'Emma', 'Persuasion'],
    ['in a page with both sides, as on a phone', 'Walden', 'Cape Cod'],
  ])('lists, takes, changes and deletes books %s', async (place, title, better) => {
    const page = await app.visit();
    const faults: string[] = [];
    page.on('pageerror', ({ message }) => void faults.push(message));
    if (place !== 'in a browser') await app.bringServerSide(page);
    await press(page.getByLabel('New book'));
    expect(await page.title()).toBe('Books');
    await press(shown(page, 'Save'));
    await press(shown(page, 'Ok'));
    await shown(page, 'Title cannot be null').waitFor();
    await enter(page.getByLabel('Title'), title);
    await enter(page.getByLabel('Year'), '18150');
    await press(shown(page, 'Save'));
    await press(shown(page, 'Ok'));
    await shown(page, 'This year is still to come').waitFor();
    await enter(page.getByLabel('Year'), '1815');
    await press(shown(page, 'Save'));

    await press(shown(page, title));
    await expect.poll(() => page.getByLabel('Year').inputValue()).toBe('1815');
    await enter(page.getByLabel('Title'), better);
    await press(shown(page, 'Save'));
    await shown(page, better).waitFor();
    expect(await page.getByText(title, { exact: true }).count()).toBe(0);
    await press(shown(page, better));
    await press(shown(page, 'Delete'));
    await press(shown(page, 'Ok'));
    await shown(page, 'Books').waitFor();
    await shown(page, better).waitFor({ state: 'detached' });
    expect(faults).toEqual([]);
  });
});
