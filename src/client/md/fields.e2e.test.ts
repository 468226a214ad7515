/*
 * Checks input fields, toggles and sliders in a real Chromium, both when they are made and when
 * the server side changes them later. Each test opens a fresh screen in the one shared page, sends
 * updates or acts as the user, and reads values, classes and positions from the page. What the
 * widgets tell the server side is boiled down to short strings, so that its order and any surplus
 * event show at once.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { describeInChromium, launchChromium } from '../../../test/setup/chromium.ts';
import { openMdPage } from '../../../test/setup/md-browser.ts';
import type {} from '../../../test/setup/md-page.ts';

describeInChromium('fields of the material family', () => {
  let browser: Browser;
  let page: Page;

  beforeAll(async () => {
    browser = await launchChromium();
    // A fixed time zone makes the date cases below come out alike on every machine.
    page = await openMdPage(browser, { timezoneId: 'America/New_York' });
  });
  afterAll(() => browser?.close());

  const open = (...elements: Record<string, unknown>[]): Promise<void> =>
    page.evaluate(
      (all) => {
        // The page is shared, so the screen of the test before goes first; at the first call there
        // is none. Events from opening are read and dropped.
        Client.mainFrame?.views[0]?.close();
        new FakeServer().open(...(all as never[]));
        screenServer.events();
      },
      elements.map((element, at) => ({ id: `f${at}`, ...element })),
    );
  const update = (cnt: object, obj = 'f0'): Promise<void> =>
    page.evaluate((command) => screenServer.send(command), { obj, id: 'updateElement', cnt });
  // A changed property reads like 'f0 value=b', any other event like 'f0 onInput'. Reading also
  // empties the list, so each call gives only what is new.
  const told = (): Promise<unknown[]> =>
    page.evaluate(() =>
      screenServer.events().map(({ obj, id, content }) => {
        const { name, value } = (content ?? {}) as { name?: string; value?: unknown };
        return name ? `${obj} ${name}=${String(value)}` : `${obj} ${id}`;
      }),
    );
  // The kit's states stand on the outermost node around a field, not on the input itself.
  const classes = (): Promise<string> => page.evaluate(() => elementOf('f0').getRootObject().className);
  const value = (): Promise<string> => page.locator('#f0').inputValue();

  // In May New York is four hours behind UTC, so 02:00Z falls on 22:00 of the day before, while a
  // bare date keeps its day. A text that is no date leaves the field empty, and the number 0
  // counts as a value.
  test.each([
    ['date', '2024-05-03', '2024-05-03'],
    ['date', '2024-05-03T02:00:00Z', '2024-05-02'],
    ['datetime-local', '2024-05-03T02:00:00Z', '2024-05-02T22:00'],
    ['date', 'soon', ''],
    ['number', 0, '0'],
    ['text', 'soon', 'soon'],
  ])(
    'a field of type %s shows %j as "%s", when it is made as when it changes',
    async (type, given, shown) => {
      await open({ c: 'MDInput', type, value: given });
      expect([await value(), (await classes()).includes('is-dirty')]).toEqual([shown, shown !== '']);
      // Emptying the field in between makes the next update a real change.
      await update({ value: '' });
      expect([await value(), await classes()]).toEqual(['', expect.not.stringContaining('is-dirty')]);
      await update({ value: given });
      expect([await value(), (await classes()).includes('is-dirty')]).toEqual([shown, shown !== '']);
    },
  );

  test('a label never lies over what an empty field shows', async () => {
    await open({ c: 'MDInput', type: 'date', label: 'Born', floatingLabel: true });
    // Polled by the callers, because the label may still be on its way.
    const isAbove = (): Promise<boolean> =>
      page.evaluate(() => {
        const [label, field] = ['label', 'input, select'].map((tag) =>
          document.querySelector(tag)!.getBoundingClientRect(),
        );
        return label!.top < field!.top;
      });
    await expect.poll(isAbove).toBe(true);
    await update({ type: 'text' });
    await expect.poll(isAbove).toBe(false);
    await update({ placeholder: 'Day and month' });
    await expect.poll(isAbove).toBe(true);
    // The option's value is empty but its text shows, so the label has to keep clear of it.
    await update({ placeholder: '', type: 'select', list: [{ v: '', n: 'Choose' }] });
    await expect.poll(isAbove).toBe(true);
  });

  test('a press on the label above a text leads into it', async () => {
    await open({ c: 'MDInput', type: 'textarea', label: 'Notes', floatingLabel: true, value: 'One' });
    const { x, y } = (await page.getByText('Notes').boundingBox())!;
    await page.mouse.click(x + 5, y + 5);
    expect(await page.evaluate(() => document.activeElement!.id)).toBe('f0');
  });

  test('an error shows below its field until the user changes the value', async () => {
    await open({ c: 'MDInput', label: 'Mail', floatingLabel: true, required: true });
    expect(await classes()).not.toContain('is-invalid'); // the user has yet to come to it
    // The value satisfies required, so only the error text can make the field invalid here.
    await update({ value: 'a', errorText: 'Already taken' });
    await page.getByText('Already taken').waitFor();
    await expect.poll(classes).toContain('is-invalid');
    // Changing the look makes the classes anew, and the invalid state has to survive that.
    await update({ floatingLabel: false });
    expect(await classes()).toContain('is-invalid');
    await page.getByLabel('Mail').fill('b');
    await expect.poll(classes).not.toContain('is-invalid');
    expect(await page.getByText('Already taken').count()).toBe(0);
    await page.keyboard.press('Tab');
    expect(await told()).toEqual(['f0 errorText=', 'f0 value=b']);
  });

  test('a field behind an icon opens at a press, and stands in the open again without the icon', async () => {
    await open({ c: 'MDInput', label: 'Find', expandIcon: 'search', events: ['onInput'] });
    const width = (): Promise<number> =>
      page.locator('#f0').evaluate((node) => node.getBoundingClientRect().width);
    expect(await width()).toBeLessThan(1);
    await page.getByText('search', { exact: true }).click();
    await expect.poll(width).toBeGreaterThan(100);
    await page.keyboard.type('x');
    expect(await told()).toEqual(['f0 errorText=', 'f0 value=x', 'f0 onInput']);
    await update({ expandIcon: '', type: 'textarea' });
    await update({ value: '' });
    // The icon's wrappers must be gone: the textarea is again a direct child of the root.
    const parts = await page.evaluate(() =>
      [...elementOf('f0').getRootObject().children].map((one) => one.tagName),
    );
    expect([parts, await value(), await classes()]).toEqual([
      ['TEXTAREA', 'LABEL', 'SPAN'],
      '',
      'mdl-textfield mdl-js-textfield is-upgraded',
    ]);
  });

  test('toggles tell what the user does once, and follow the server side without a word', async () => {
    const radio = { c: 'MDToggle', type: 'radio', group: 'way', events: ['onChange'] };
    await open(
      {
        c: 'MDToggle',
        type: 'switch',
        label: 'News',
        ripple: true,
        checked: 'yes',
        events: ['onChange', 'onClick'],
      },
      { ...radio, label: 'Mail', checked: 'true' },
      { ...radio, label: 'Phone', checked: true },
    );
    const checked = (): Promise<string[]> => page.locator('label.is-checked').allInnerTexts();
    // Of two checked radios in one group the later one wins, and the string 'yes' does not switch
    // News on.
    expect(await checked()).toEqual(['Phone']);
    await page.getByText('News').click();
    expect(await told()).toEqual(['f0 onClick', 'f0 checked=true', 'f0 onChange']);
    await update({ checked: true }, 'f1');
    // A new colour rebuilds the classes of a switch that is on, which must stay on.
    await update({ backColor: 'teal' });
    expect([await checked(), await told()]).toEqual([['News', 'Mail'], []]);
    await update({ disabled: true });
    // Playwright would wait for the disabled switch to become usable; force makes it press anyway.
    await page.getByText('News').click({ force: true });
    expect([await checked(), await told()]).toEqual([['News', 'Mail'], []]);
    // As a radio of the same group, News has to give way to Phone, just as Mail does.
    await update({ disabled: false, type: 'radio', group: 'way' });
    await page.getByText('Phone').click();
    expect(await checked()).toEqual(['Phone']);
  });

  test("a slider's line follows its value and its limits, and goes with it", async () => {
    await open({ c: 'MDSlider', min: 0, max: 200, value: 150, events: ['onChange'] });
    // The lower part of the line grows with the value's share of the range: 150 of 200 is 0.75.
    const part = (): Promise<string> =>
      page.locator('.mdl-slider__background-lower').evaluate((node) => getComputedStyle(node).flexGrow);
    expect([await value(), await part()]).toEqual(['150', '0.75']);
    // Limit and value come together, and 270 would not fit the old limit of 200.
    await update({ max: 300, value: 270 });
    // A limit of 100 cuts the shown value, but 270 has to return with the limit of 300, giving
    // 0.9.
    for (const max of [100, 300]) await update({ max });
    expect([await value(), await part()]).toEqual(['270', '0.9']);
    // Without a limit the range ends at 100 again, so 40 gives 0.4.
    await update({ max: null, value: 40 });
    expect(await part()).toBe('0.4');
    await page.locator('#f0').press('Home');
    expect(await told()).toEqual(['f0 errorText=', 'f0 value=0', 'f0 onChange']);
    await update({ visible: false });
    expect(await page.locator('.mdl-slider__container').isVisible()).toBe(false);
    await page.evaluate(() => Client.mainFrame.views[0]!.close());
    expect(await page.evaluate(() => document.getElementById('app-ui')!.innerHTML)).toBe('');
  });
});
