/*
 * Drives dialogs in a real Chromium: questions from the server side, dialogs that belong to a
 * screen, and the message boxes of an emulated phone. Commands go into the page through
 * screenServer, the test then presses or types as a user would, and the events that come back are
 * compared with what the server side should hear. One browser and one page serve all tests, so the
 * screen is closed after each of them. Tests let the page come to rest where timing matters,
 * because a new dialog does not count presses at once.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { describeInChromium, launchChromium } from '../../../test/setup/chromium.ts';
import { cameToRest } from '../../../test/setup/gestures.ts';
import { openMdPage } from '../../../test/setup/md-browser.ts';
import type {} from '../../../test/setup/md-page.ts';
import type { ElementConfig } from '../../shared/wire/element-config.ts';
import type { UiCommand } from '../../shared/wire/ui-command.ts';

describeInChromium('dialogs and popups of the material family', () => {
  let browser: Browser;
  let page: Page;

  beforeAll(async () => {
    browser = await launchChromium();
    page = await openMdPage(browser);
  });
  afterAll(() => browser?.close());

  const send = (...commands: UiCommand[]): Promise<void> =>
    page.evaluate((list) => screenServer.send(...list), commands);
  /** Waits until presses on a new dialog count, and what the page tells later has been told. */
  const settle = (): Promise<void> => cameToRest(page, 450);
  const top = () => page.locator('dialog[open]').last();
  // Gives a function instead of clicking, because the tables below are built before beforeAll has
  // made the page.
  const press = (text: string) => () => top().getByText(text, { exact: true }).click();
  const key = (name: string) => () => page.keyboard.press(name);
  // Answers to popups carry no obj, which shows here as ''; events of a screen's widgets carry the
  // widget's id.
  const told = (): Promise<unknown[]> =>
    page.evaluate(() => screenServer.events().map(({ obj, id, content }) => [obj ?? '', id, content]));
  const close = (): Promise<void> => send({ id: 'closeView', cnt: { id: 'view' } });
  afterEach(close);
  const dialogs = (): Promise<string[]> => page.locator('dialog[open]').allInnerTexts();

  // The text holds markup on purpose: it has to show as typed and not turn bold.
  const confirm: UiCommand = { id: 'confirm', cnt: { txt: '1 <b>2</b>', cbId: 'a' } };
  const prompt: UiCommand = { id: 'prompt', cnt: { txt: 'Name', def: 'abc', cbId: 'a' } };
  const closing = (cbId: string) => () => send({ id: 'closePopup', cnt: cbId });

  // A confirm gives true or false, a prompt its text or null. Closing by the server side counts as
  // cancelling, and it is answered too.
  test.each<[string, UiCommand, () => Promise<void>, unknown]>([
    ['OK', confirm, press('OK'), true],
    ['Cancel', confirm, press('Cancel'), false],
    ['Escape', confirm, key('Escape'), false],
    ['the server side', confirm, closing('a'), false],
    ['OK', prompt, press('OK'), 'abc'],
    ['Enter', prompt, key('Enter'), 'abc'],
    ['Cancel', prompt, press('Cancel'), null],
    ['Escape', prompt, key('Escape'), null],
    ['the server side', prompt, closing('a'), null],
  ])('%s answers a question once: %j', async (_, question, answer, res) => {
    await page.evaluate(() => document.body.focus());
    await send(question);
    await settle();
    await answer();
    // The second wait gives a surplus answer time to arrive; the exact list below would then fail.
    await settle();
    expect(await told()).toEqual([['', 'popupBoxReturn', { res, cbId: 'a' }]]);
    expect(await page.locator('dialog').count()).toBe(0);
  });

  test('texts show as typed, two questions get their own answers, and a message stays', async () => {
    await send({ id: 'alert', cnt: 'Two\nlines & <i>' }, confirm, {
      id: 'confirm',
      cnt: { txt: 'b', cbId: 'b' },
    });
    await settle();
    const [message, first] = await dialogs();
    expect([message, first]).toEqual([
      expect.stringContaining('Two\nlines & <i>'),
      expect.stringContaining('1 <b>2</b>'),
    ]);
    // Of the three open dialogs, this closes the middle one. The first OK then answers 'b', which
    // lies on top, and the second dismisses the alert, which tells the server side nothing.
    await send({ id: 'closePopup', cnt: 'a' });
    expect(await dialogs()).toHaveLength(2);
    await press('OK')();
    await press('OK')();
    expect(await told()).toEqual([
      ['', 'popupBoxReturn', { res: false, cbId: 'a' }],
      ['', 'popupBoxReturn', { res: true, cbId: 'b' }],
    ]);
  });

  // Puts the dialog inside a container, so that its place among the container's children differs
  // from where its node stands in the page. The field in it reports errors in a popup.
  const open = async (...more: ElementConfig[]): Promise<void> => {
    await page.evaluate(
      (elements) => {
        screenServer.open(...elements);
      },
      [
        { id: 'opener', c: 'MDButton', innerText: 'Open' },
        {
          id: 'box',
          c: 'Container',
          children: [
            {
              id: 'dialog',
              c: 'MDDialog',
              children: [{ id: 'field', c: 'MDInput', usePopupError: true, errorText: 'Empty' }],
            },
          ],
        },
        ...more,
      ] as ElementConfig[],
    );
    await settle();
  };
  const update = (cnt: object): Promise<void> => send({ obj: 'dialog', id: 'updateElement', cnt });

  test('a dialog of a screen comes and goes as the server side says, and leaves with its screen', async () => {
    await open({ id: 'other', c: 'MDDialog', visible: false, innerText: 'Other' });
    // Strict locators fail on two matches, so this also shows that 'other' stayed closed.
    expect(await page.locator('dialog[open]').getAttribute('id')).toBe('dialog');
    // Without an id this concerns popups only; a dialog that belongs to a screen has to stay.
    await send({ id: 'closePopup' });
    expect(await page.locator('dialog[open]').count()).toBe(1);
    await key('Escape')();
    await settle();
    const change = { name: 'visible', value: false, clid: '123456' };
    expect([await dialogs(), await told()]).toEqual([[], [['dialog', 'chgProp', change]]]);
    // The user has closed the dialog already, so hiding it once more must do no harm, and the next
    // command must be able to show it again.
    await update({ visible: false });
    await update({ visible: true, shadow: 4 });
    // The first update, a style alone, reaches 'other' while it is hidden; the second shows it.
    // Together with 'dialog' that makes two.
    for (const cnt of [{ style: 'color: teal' }, { visible: true }])
      await send({ obj: 'other', id: 'updateElement', cnt });
    expect(await page.locator('dialog[open]:visible').count()).toBe(2);
    await close();
    // Dialog nodes stand beside the screen's node, so an empty app-ui shows that closing the
    // screen took them along as well.
    expect(await page.evaluate(() => document.getElementById('app-ui')!.innerHTML)).toBe('');
  });

  test('a dialog keeps its place among its neighbours, and what is inserted before another shows', async () => {
    await open();
    const insert = (child: ElementConfig, sib: string): Promise<void> =>
      send({ obj: 'box', id: 'insertBefore', cnt: { child, sib } });
    await insert({ id: 'new', c: 'MDDialog', innerText: 'New' }, 'dialog');
    await insert({ id: 'text', c: 'MDText' }, 'new');
    await settle();
    // The open attribute would survive a move of the node, but the modal state would not, so the
    // test asks for the latter.
    expect(await page.locator('#new').evaluate((node) => node.matches(':modal'))).toBe(true);
    expect(await page.evaluate(() => nodeOf('box').firstElementChild!.id)).toBe('text');
    await send({ obj: 'box', id: 'removeChild', cnt: { id: 'new' } });
    // What is left is the text and the mark that keeps the place of 'dialog'; the mark of 'new'
    // has gone with it.
    expect(await page.evaluate(() => nodeOf('box').children.length)).toBe(2);
  });

  test('the error of a field in a dialog can be seen', async () => {
    await open();
    await page.evaluate(() => document.body.focus());
    await page.focus('#field');
    // Asks the page which node lies at the centre of the popup. An error outside the modal dialog
    // would be covered by it, though it is in the document.
    const isOnTop = await page.locator('.error-popup').evaluate((node) => {
      const { left, top: y, width, height } = node.getBoundingClientRect();
      return node.contains(document.elementFromPoint(left + width / 2, y + height / 2));
    });
    expect(isOnTop).toBe(true);
  });

  test('what the mobile family asks over a dialog can be answered there, and outlives the dialog', async () => {
    await open();
    const ask = (cbId: string): UiCommand => {
      return { id: 'popup', cnt: { options: { type: 'alert', buttons: ['No', 'Yes'] }, cbId } };
    };
    // The parent tells where the alert lives: in the open dialog while there is one, otherwise in
    // app-ui.
    const home = (): Promise<string> => page.locator('ion-alert').evaluate((node) => node.parentElement!.id);
    await send(ask('a'));
    expect(await home()).toBe('dialog');
    await settle();
    // Escape belongs to the alert on top; the dialog below must not close with it.
    await key('Escape')();
    await settle();
    expect(await page.locator('dialog[open]').count()).toBe(1);
    await send(ask('b'));
    // Hiding the dialog would hide question 'b' along with it, so the alert has to move out and
    // stay answerable.
    await update({ visible: false });
    expect(await home()).toBe('app-ui');
    await send({ id: 'closePopup', cnt: 'b' });
    await settle();
    expect(await told()).toEqual(['a', 'b'].map((cbId) => ['', 'popupBoxReturn', { res: null, cbId }]));
  });

  test('what a screen opens and says over a dialog can be pressed there, and outlives the dialog', async () => {
    await open({ id: 'bar', c: 'MDSnackBar', events: ['onClick'] }, { id: 'last', c: 'MDText' });
    await page.evaluate(() => {
      const button = { id: 'yes', c: 'Button', innerText: 'Yes', events: ['onClick'] };
      const options = { mode: 'popup', modal: true };
      screenServer.send({ id: 'openView', cnt: { id: 'popup', type: 'view', options, elements: [button] } });
    });
    // The long timeout keeps the message up until Undo is pressed at the end of the test.
    await send({ obj: 'bar', id: 'show', cnt: { message: 'Sent', actionText: 'Undo', timeout: 60_000 } });
    await page.click('#yes');
    await update({ visible: false });
    await page.click('#yes');
    await send({ id: 'closeView', cnt: { id: 'popup' } });
    await page.getByText('Undo').click();
    const pressed = await page.evaluate(() => screenServer.events().map(({ obj }) => obj));
    // No change is told for 'dialog': the server side hid it, and visible is already false when
    // the close event arrives, so onClosed returns early.
    expect(pressed).toEqual(['yes', 'yes', 'bar']);
    await close();
    expect(await page.evaluate(() => document.getElementById('app-ui')!.innerHTML)).toBe('');
  });

  test.each(['Enter', 'Escape'])('%s that is still held from before answers no question', async (name) => {
    await page.evaluate(() => document.body.focus());
    await page.keyboard.down(name);
    await send(prompt, confirm);
    // Playwright marks a second down without an up as a repeat, as a held key does. Only after the
    // key has been released may it answer the upper question.
    await page.keyboard.down(name);
    expect(await dialogs()).toHaveLength(2);
    await page.keyboard.up(name);
    await key(name)();
    await page.keyboard.down(name); // the first time for the question below
    // This repeat comes after the lower question got its answer, and must not count as a further
    // one.
    await page.keyboard.down(name);
    await page.keyboard.up(name);
    await settle();
    expect([await dialogs(), (await told()).length]).toEqual([[], 2]);
  });

  // Buttons count from 1 in these results. With no labels, or null for them, OK and Cancel take
  // their place.
  test.each<[string, object, () => Promise<void>, unknown]>([
    ['alert', { message: 'Sent', title: 'Mail', buttonName: 'Fine' }, press('Fine'), ''],
    ['confirm', { message: 'Send?', buttonLabels: ['Yes', 'No'] }, press('Yes'), { result: 1 }],
    ['confirm', { message: 'Send?', buttonLabels: ['Yes', 'No'] }, press('No'), { result: 2 }],
    ['prompt', { defaultText: 'x' }, press('OK'), { result: { buttonIndex: 1, input1: 'x' } }],
    [
      'prompt',
      { defaultText: 'x', buttonLabels: null },
      press('Cancel'),
      { result: { buttonIndex: 2, input1: null } },
    ],
  ])('the %s of a phone, with %j', async (id, cnt, answer, content) => {
    await page.evaluate(
      (command) => {
        const emulator = new (Client['ShellEmulator'] as any)({
          onMessage: (message: unknown) => Object.assign(globalThis, { message }),
        });
        // A message for another device goes in first. Had it opened a box, a dialog would be left
        // over at the end.
        emulator.onDeviceNotificationMessage({ obj: 'device-other', ...command });
        emulator.onDeviceNotificationMessage({ obj: 'device-notification', ...command });
      },
      { id, cnt },
    );
    await settle();
    await answer();
    const obj = 'device-notification';
    expect(await page.evaluate(() => (globalThis as any).message)).toEqual({ obj, id: `${id}CB`, content });
    expect(await page.locator('dialog').count()).toBe(0);
  });

  test('a phone that beeps twice does so once a second', async () => {
    const sounds = await page.evaluate(() => {
      const told: string[] = [];
      let tick = (): void => {};
      HTMLMediaElement.prototype.play = async () => void told.push('beep');
      Object.assign(window, {
        // The timer is replaced by one that the test moves by hand, so no real seconds pass and
        // the interval itself lands in the list.
        setInterval: (code: () => void, ms: number) => {
          tick = code;
          told.push(String(ms));
        },
        clearInterval: () => told.push('end'),
      });
      const command = { obj: 'device-notification', id: 'beep', cnt: 2 };
      (Client['ShellEmulator'] as any).prototype.onDeviceNotificationMessage(command);
      // Three ticks for two beeps: the fake clearInterval stops nothing, so a beep too many would
      // show in the list.
      for (let i = 0; i < 3; i++) tick();
      return told;
    });
    expect(sounds).toEqual(['1000', 'beep', 'beep', 'end']);
  });
});
