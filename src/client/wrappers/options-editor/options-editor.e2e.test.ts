import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { describeInChromium, launchChromium } from '../../../../test/setup/chromium.ts';
import type {} from '../../../../test/setup/client-page.ts';
import { openWrapperPage } from '../../../../test/setup/wrapper-page.ts';
import type { Calendar } from '../calendar/calendar.ts';
import type { ChartJs } from '../chart/chart-js.ts';

describeInChromium("the editor of a library's options", () => {
  let browser: Browser;
  let page: Page;

  beforeAll(async () => {
    browser = await launchChromium();
    page = await openWrapperPage(browser, ['Calendar', 'ChartJs'], {
      viewport: { width: 1000, height: 700 },
    });
  });
  afterAll(() => browser?.close());

  /** A widget in the view editor, which here only keeps what it is told; a double click has opened the options. */
  const open = (c: string, more: object): Promise<void> =>
    page.evaluate(
      async (element) => {
        new FakeServer();
        const designed: unknown[] = [];
        Object.assign(globalThis, { designed });
        Client.mainFrame.isEditing = () => true;
        const appCmd = (list: { n: string; v: string }[]): unknown =>
          designed.push(...list.map(({ n, v }) => [n, v]));
        document.body.onkeydown = ({ key }) => designed.push([key, '']); // as the view editor listens
        Client.eleMap['editm'] = { id: 'editm', editProxy: { appCmd } };
        screenServer.open(element as never);
        await passTime(60);
        (elementOf('it') as Calendar).showEditor();
        await untilTrue(() => document.getElementById('widget-editor'));
      },
      { id: 'it', c, d: true, ...more },
    );
  const reopen = (): Promise<void> => page.evaluate(() => (elementOf('it') as Calendar).showEditor());
  const told = (): Promise<[string, string][]> =>
    page.evaluate(() => (Reflect.get(window, 'designed') as [string, string][]).splice(0));
  const tabs = (): Promise<string[]> => page.locator('.widget-editor-tab').allInnerTexts();

  test("a calendar's options reach the design when they are set, and only then", async () => {
    await open('Calendar', { calendarOptions: { header: { left: 'title', center: 'x', right: '' } } });
    expect(await tabs()).toEqual(['Calendar options', 'Event options']);
    await page.fill('#firstDay', '1');
    await page.fill('#defaultView', 'agendaDay');
    expect((await tabs()).length).toBe(3);
    await page.click('#cancel-button');
    expect(await page.evaluate(() => document.documentElement.style.overflow)).toBe('');
    await reopen();
    expect([await page.inputValue('#firstDay'), await tabs()]).toEqual([
      '0',
      ['Calendar options', 'Event options'],
    ]);
    await page.fill('#firstDay', '1');
    await page.fill('#header-left-textvalueFromObj', 'prev');
    await page.click('text=Event options');
    await page.check('#editable');
    await page.click('#eventColor-color');
    await page.locator('#widget-editor-colorpicker-popup').getByLabel('HEX').fill('#00ff00');
    await page.keyboard.press('Enter');
    await page.click('text=Set color');
    await page.click('text=Calendar options');
    expect(await page.inputValue('#firstDay')).toBe('1');
    await page.click('#confirm-button');
    expect(await told()).toEqual([
      ['cst_calendarOptions', '{"header":{"left":"prev","center":"x","right":""},"firstDay":1}'],
      ['cst_eventsOptions', '{"editable":true,"eventColor":"rgb(0,255,0)"}'],
      ['cst_view', 'month'],
    ]);
    expect(await page.locator('#widget-editor-overlay').count()).toBe(0);
  });

  test('a chart shows another kind at once, and its series have options of their own', async () => {
    await open('ChartJs', { type: 'line' });
    expect(await tabs()).toEqual([
      expect.stringMatching('Global settings'),
      expect.stringMatching('Chart type'),
      'Serie\nhighValue',
      'Serie\nlowValue',
    ]);
    const type = (): Promise<unknown> => page.evaluate(() => (elementOf('it') as ChartJs).drawnWith?.type);
    await page.selectOption('#chart-types', 'bubble');
    await page.mouse.move(500, 100);
    await page.mouse.down();
    await page.mouse.move(5, 5); // a selection of text that goes too far
    await page.mouse.up();
    expect([await type(), (await tabs()).length]).toEqual(['bubble', 5]);
    await page.mouse.click(5, 5); // beside the panel
    expect([await type(), await told()]).toEqual(['line', []]);
    await reopen();
    await page.click('text=lowValue');
    await page.fill('#borderWidth', '7');
    await page.click('text=Global settings');
    await page.uncheck('#responsive');
    await page.click('#confirm-button');
    expect(await told()).toEqual([
      ['cst_type', 'line'],
      ['cst_options', '{"responsive":false,"datasets":[{},{"borderWidth":7}]}'],
    ]);
  });
});
