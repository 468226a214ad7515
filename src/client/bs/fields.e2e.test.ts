import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { describeInChromium, launchChromium } from '../../../test/setup/chromium.ts';
import type {} from '../../../test/setup/client-page.ts';
import { cameToRest } from '../../../test/setup/gestures.ts';
import { openPage } from '../../../test/setup/wrapper-page.ts';
import { bsRequirements } from '../../shared/widgets/bs/requirements.ts';
import type { UiCommand } from '../../shared/wire/ui-command.ts';

describeInChromium('navigation, menus, slides and dates of the grid family', () => {
  let browser: Browser;
  let page: Page;
  const faults: string[] = [];

  beforeAll(async () => {
    browser = await launchChromium();
    page = await openPage(browser, [bsRequirements], { locale: 'it-IT', hasTouch: false });
    page.on('pageerror', ({ message }) => faults.push(message));
  });
  afterAll(() => browser?.close());

  const open = (...elements: object[]): Promise<void> =>
    page.evaluate((list) => {
      Client.mainFrame.views.at(-1)?.close();
      screenServer.open(...(list as never[]));
      screenServer.events();
    }, elements);
  const send = (...commands: UiCommand[]): Promise<void> =>
    page.evaluate((list) => screenServer.send(...list), commands);
  const call = (obj: string, id: string, ...params: unknown[]): Promise<void> =>
    send({ obj, id, cnt: { params } });
  const settle = (ms = 800): Promise<void> => cameToRest(page, ms);
  const told = (): Promise<unknown[]> =>
    page.evaluate(() =>
      screenServer.events().map(({ obj, id, content }) => {
        const { name, value, ...rest } = content as Record<string, unknown>;
        return id === 'chgProp' ? `${obj} ${String(name)} ${String(value)}` : [obj, id, rest];
      }),
    );
  const names = async (): Promise<string[]> =>
    (await told()).map((event) => (Array.isArray(event) ? event.slice(0, 2).join(' ') : String(event)));
  const press = (text: string): Promise<void> => page.getByText(text, { exact: true }).first().click();
  const value = (id: string): Promise<string> => page.inputValue(`#${id}`);

  test('a date is picked, typed and cleared; the server side gets it as it writes dates', async () => {
    const date = {
      id: 'date',
      c: 'BSInput',
      type: 'date',
      datePicker: true,
      formGroup: true,
      label: 'Quando',
    };
    await open({ ...date, value: '2012-05-03T10:05:00' }, { id: 'last', c: 'Input' });
    expect(await value('date')).toBe('03/05/2012');
    await page.focus('#date');
    expect(await page.locator('.picker-switch').first().textContent()).toBe('maggio 2012');
    expect(await told()).toEqual([]);
    await page.locator('[data-day="17/05/2012"]').click();
    expect([await value('date'), await names()]).toEqual([
      '17/05/2012',
      ['date errorText ', 'date value 2012-05-17', 'date onChange'],
    ]);
    await page.fill('#date', '1/6/2012');
    await page.focus('#last');
    expect([await value('date'), (await names())[1]]).toEqual(['01/06/2012', 'date value 2012-06-01']);
    await page.fill('#date', '');
    await page.focus('#last');
    expect((await names())[1]).toBe('date value ');
    await call('date', 'showPicker');
    expect([await value('date'), await names()]).toEqual(['', []]);
    const today = await page.evaluate(() => new Date().toLocaleDateString('sv'));
    await page.locator('.day.today').click();
    expect((await names())[1]).toBe(`date value ${today}`);
    await send({ obj: 'date', id: 'updateElement', cnt: { value: 'presto' } });
    expect([await value('date'), await names()]).toEqual(['', []]);
  });

  test('an error goes when another date is picked, and the calendar opens again', async () => {
    const date = { type: 'date', datePicker: true, value: '2012-05-03' };
    await open({ id: 'it', c: 'BSInput', ...date, errorText: 'Too early' });
    for (const day of [17, 18]) {
      await page.focus('#it');
      await page.locator(`[data-day="${day}/05/2012"]`).click();
      expect([await value('it'), await page.locator('.has-error, .help-block').count()]).toEqual([
        `${day}/05/2012`,
        0,
      ]);
    }
  });

  test('a date that gets its calendar later stays the same until the user picks another', async () => {
    await open({ id: 'it', c: 'BSInput', type: 'date', value: '2012-05-03' }, { id: 'last', c: 'Input' });
    await send({ obj: 'it', id: 'updateElement', cnt: { datePicker: true } });
    await page.focus('#it');
    await page.focus('#last');
    expect([await value('it'), await names()]).toEqual(['03/05/2012', []]);
  });

  test('a user types on while the error of his field goes', async () => {
    const field = { id: 'it', c: 'BSInput', type: 'text', value: '1234', errorText: 'Taken' };
    await open(field, { id: 'last', c: 'Input' });
    await page.focus('#it');
    await page.keyboard.press('End');
    await page.keyboard.press('ArrowLeft');
    await page.keyboard.type('ab');
    expect([await names(), await page.locator('.has-error').count()]).toEqual([[], 0]);
    await page.focus('#last');
    expect((await names())[1]).toBe('it value 123ab4');
  });

  test('in a date the keys write, and those that move it open its calendar', async () => {
    const date = { id: 'it', c: 'BSInput', type: 'date', datePicker: true, value: '2012-05-03' };
    const send = { id: 'send', c: 'BSButton', type: 'submit' };
    await open({ id: 'form', c: 'BSForm', events: ['onSubmit'], children: [date, send] });
    const press = async (...keys: string[]): Promise<string> => {
      for (const key of keys) await page.keyboard.press(key);
      return value('it');
    };
    const calendar = page.locator('.datepicker');
    await page.focus('#it');
    expect(await press('Home', 'Delete', 'Delete', '1', '4', 'ArrowLeft')).toBe('14/05/2012');
    expect(await names()).toEqual([]);
    await press('Enter');
    expect(await names()).toEqual(['it errorText ', 'it value 2012-05-14', 'it onChange', 'form onSubmit']);
    await press('Tab', 'Shift+Tab');
    expect(await calendar.isVisible()).toBe(true);
    await press('Escape');
    expect(await calendar.isVisible()).toBe(false);
    expect(await press('ArrowDown', 'ArrowDown')).toBe('21/05/2012');
  });

  test('a time stays a time, and options go on to the picker', async () => {
    await open({ id: 'it', c: 'BSInput', type: 'time', datePicker: true, value: '10:05' }, {
      id: 'limited',
      c: 'BSInput',
      type: 'date',
      datePicker: true,
      value: '2012-05-03',
      pickerOptions: '{"minDate":"2012-05-02"}',
    } as never);
    expect(await value('it')).toBe('10:05');
    await page.focus('#it');
    await page.locator('[data-action=incrementHours]').click();
    expect((await names())[1]).toBe('it value 11:05');
    await page.focus('#limited');
    expect(await page.locator('.day.disabled').last().textContent()).toBe('1');
    expect(await value('limited')).toBe('03/05/2012');
    await send({ obj: 'limited', id: 'updateElement', cnt: { pickerOptions: '{' } });
    expect(await names()).toEqual([' onUpdateElementError']);
    await send({ obj: 'limited', id: 'updateElement', cnt: { type: 'textarea', value: 'No date' } });
    expect([await value('limited'), await page.locator('.datepicker').count()]).toEqual(['No date', 0]);
  });

  test('guests see dates masked, also when they go to the field', async () => {
    await page.evaluate(() => void (Client.clientRole = 'rw'));
    await open({ id: 'it', c: 'BSInput', type: 'date', datePicker: true, ds: true, value: '2012-05-03' });
    const shown = [await value('it')];
    await page.focus('#it');
    shown.push(await value('it'));
    await page.evaluate(() => {
      delete Client.clientRole;
    });
    expect([shown, await names()]).toEqual([['**********', ''], []]);
  });

  const slides = (): Promise<string> =>
    page.evaluate(() =>
      [...document.querySelectorAll('.carousel-inner > *, .carousel-indicators > *')]
        .map((node) => (node.classList.contains('active') ? 'X' : '-'))
        .join(''),
    );

  test('slides move, and their dots with them', async () => {
    const box = (id: string): object => ({
      id,
      c: 'Container',
      className: 'mine',
      style: { height: '50px' },
    });
    const carousel = { id: 'it', c: 'BSCarousel', controls: true, events: ['onChangePage'] };
    await open({ ...carousel, children: [box('1'), { id: '2', c: 'Span', innerText: 'two' }, box('3')] });
    await send({ obj: 'it', id: 'updateElement', cnt: { indicators: true } });
    expect(await slides()).toBe('X--X--');
    await page.locator('[data-slide=next]').click();
    await settle();
    expect([await slides(), await told()]).toEqual([
      '-X--X-',
      [['it', 'onChangePage', { direction: 'left', page: 1 }]],
    ]);
    await call('it', 'goto', 2);
    await send({ obj: '3', id: 'updateElement', cnt: { className: 'other' } });
    await settle();
    expect([await slides(), (await told()).length]).toEqual(['--X--X', 1]);
    await send({ obj: 'it', id: 'insertBefore', cnt: { child: { id: 'new', c: 'Span' }, sib: '2' } });
    expect(await page.locator('.item').nth(1).innerHTML()).toContain('id="new"');
    await send({ obj: 'it', id: 'removeChild', cnt: { id: '3' } });
    await settle(20);
    expect(await slides()).toBe('--X--X');
    await send({ obj: 'it', id: 'updateElement', cnt: { controls: false, indicators: false } });
    expect(await page.locator('.carousel > *').count()).toBe(1);
  });

  test('slides that come late move, and a press on the dot of the one that shows moves nothing', async () => {
    const carousel = { id: 'it', c: 'BSCarousel', indicators: true, interval: 100, events: ['onChangePage'] };
    await open(carousel);
    await call('it', 'next');
    for (const id of ['1', '2']) {
      await send({
        obj: 'it',
        id: 'insertBefore',
        cnt: { child: { id, c: 'Container', style: { height: '50px' } } },
      });
    }
    await page.locator('[data-slide-to="1"]').dblclick();
    await settle(2000);
    expect([await slides(), await names()]).toEqual(['-X-X', ['it onChangePage']]);
    await call('it', 'prev');
    await page.evaluate(() => Client.mainFrame.views.at(-1)?.close());
    await settle();
    expect(await names()).toEqual([]);
  });

  const menu = {
    id: 'menu',
    c: 'BSDDMenu',
    children: [
      { id: 'head', c: 'BSDDMenuItem', type: 'header', innerText: 'Rides' },
      { id: 'heard', c: 'BSDDMenuItem', innerText: 'Sunday', events: ['onClick'] },
      { id: 'plain', c: 'BSDDMenuItem', innerText: 'Monday' },
    ],
  };
  const isOpen = (): Promise<boolean> => page.locator('.dropdown-menu').isVisible();

  test('a menu opens, and closes at every choice and at presses elsewhere', async () => {
    await open(
      { id: 'it', c: 'BSDropDown', children: [{ id: 'button', c: 'BSButton', innerText: 'Menu' }, menu] },
      { id: 'box', c: 'Container', innerText: 'Box', events: ['onClick'] },
    );
    expect(await page.locator('#menu > li').first().innerHTML()).toBe('Rides');
    for (const choice of ['Sunday', 'Monday', 'Box']) {
      await press('Menu');
      expect(await isOpen()).toBe(true);
      await settle(300);
      await press(choice);
      expect(await isOpen()).toBe(false);
    }
    expect(await names()).toEqual(['heard onClick', 'box onClick']);
  });

  test('tabs follow the user and the server side; one of them opens a menu', async () => {
    const tab = (id: string, more: object = {}): object => ({ id, c: 'BSNavLink', innerText: id, ...more });
    const events = ['onClick'];
    await open({
      id: 'it',
      c: 'BSNav',
      type: 'tab',
      children: [
        tab('A', { active: true }),
        tab('B', { events }),
        tab('C'),
        tab('More', { children: [menu] }),
      ],
    });
    const active = async (): Promise<string[]> => page.locator('#it > .active').allInnerTexts();
    await press('B');
    expect([await active(), await names()]).toEqual([['B'], ['B onClick']]);
    await send({ obj: 'A', id: 'updateElement', cnt: { className: 'mine' } });
    expect(await active()).toEqual(['B']);
    await send({ obj: 'C', id: 'updateElement', cnt: { active: true } });
    expect(await active()).toEqual(['C']);
    await press('More');
    expect(await isOpen()).toBe(true);
    await send({ obj: 'More', id: 'updateElement', cnt: { innerText: 'Others' } });
    expect(await page.locator('#More').innerHTML()).toBe('Others<span class="caret"></span>');
  });

  test('the step on which the user is leads nowhere, until he goes on', async () => {
    const step = { id: 'it', c: 'BSNavLink', innerText: 'Rides', active: true, events: ['onClick'] };
    await open({ id: 'steps', c: 'BSNav', type: 'bc', children: [step] });
    expect(await page.locator('li.active > span').count()).toBe(1);
    await settle(300); // the last test's clicks are over
    await send({ obj: 'it', id: 'updateElement', cnt: { active: false } });
    await page.getByRole('link', { name: 'Rides' }).click();
    expect(await names()).toEqual(['it onClick']);
  });

  test('on a small screen a button shows the section of a bar', async () => {
    const section = (id: string, more: object = {}): object => ({ id, c: 'BSNavSection', ...more });
    await open({
      id: 'bar',
      c: 'BSNavBar',
      events: ['onClick'],
      children: [
        section('head', { type: 'header' }),
        section('7', { children: [{ id: 'text', c: 'BSText', innerText: 'Hidden' }] }),
      ],
    });
    const shows = async (): Promise<boolean> => {
      await settle(500);
      return page.locator('#text').isVisible();
    };
    expect(await shows()).toBe(false);
    await page.getByLabel('Menu').click();
    expect(await shows()).toBe(true);
    await send({ obj: '7', id: 'updateElement', cnt: { className: 'mine' } });
    expect(await shows()).toBe(true);
    await call('7', 'showContent', false);
    expect(await shows()).toBe(false);
  });

  test('nothing of a closed screen stays, and nothing has failed', async () => {
    await page.evaluate(() => Client.mainFrame.views.at(-1)?.close());
    expect([await page.locator('#app-ui > *').count(), faults]).toEqual([0, []]);
  });
});
