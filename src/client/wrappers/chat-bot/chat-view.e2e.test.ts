/*
 * Runs the chat widget in Chromium with a small page of its own in the frame, to check the
 * messages between the two and what reaches the server. A test opens the widgets, lets the framed
 * page speak through say, and then compares what that page heard with the events that the server
 * received. Both lists hold only what is new since they were last read, so the order of the reads
 * matters. For speech, the device is replaced by a function that records requests, and the test
 * gives the answers.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { describeInChromium, launchChromium } from '../../../../test/setup/chromium.ts';
import type {} from '../../../../test/setup/client-page.ts';
import { openWrapperPage } from '../../../../test/setup/wrapper-page.ts';

/** A chat page that keeps what it hears, and says what it is told to say. */
const chat = `<input><script>
  heard = [];
  onmessage = ({ data }) => heard.push(data.body);
  say = (msg) => parent.postMessage({ msg }, '*');
  say({ chatEventId: 'onLoad' });
</script>`;

describeInChromium('the chat with a bot', () => {
  let browser: Browser;
  let page: Page;

  beforeAll(async () => {
    browser = await launchChromium();
    page = await openWrapperPage(browser, ['ChatView']);
    // Answers for the chat's host inside the browser, so no server is needed. It has to stand
    // before a widget is opened, as that loads the frame.
    await page.route('http://bot.test/**', (route) =>
      route.fulfill({ contentType: 'text/html', body: chat }),
    );
  });
  afterAll(() => browser?.close());

  // Besides the chat this opens a field Total within Card, the target of the operations. It
  // returns once 'onLoad' has reached the server, so the framed page can already hear and speak.
  async function open(more: object): Promise<void> {
    await page.evaluate((own) => {
      const server = new FakeServer();
      const settings = { serverUrl: 'http://bot.test', title: 'Bot', enabled: true };
      const total = { id: 'total', name: 'Total', c: 'Input', d: true, v: 7, events: ['onChange'] };
      server.open(
        { id: 'card', name: 'Card', c: 'Container', d: true, children: [total] } as never,
        { id: 'it', c: 'ChatView', d: true, ...settings, ...own } as never,
      );
    }, more);
    await told('onLoad');
  }
  // Frame 0 is the page itself and frame 1 is the chat within it.
  const say = (msg: object): Promise<void> =>
    page.frames()[1]!.evaluate((one) => Reflect.get(window, 'say')(one), msg);
  const heard = (): Promise<unknown[]> =>
    page.frames()[1]!.evaluate(async () => {
      // Messages between windows arrive later than the call that posts them, so they get 50 ms.
      // The list is then emptied for the next read.
      await new Promise((done) => setTimeout(done, 50));
      return (Reflect.get(window, 'heard') as { args: { id?: string; params?: unknown } }[])
        .splice(0)
        .map(({ args }) => [args.id, args.params]);
    });
  // Waits for an event with the given id, then returns all new ones, including those of other
  // widgets.
  const told = (until: string): Promise<unknown[]> =>
    page.evaluate(async (last) => {
      await untilTrue(() => screenServer.received.flat().some(({ id }) => id === last));
      return screenServer.events().map(({ obj, id, content }) => (content ? [obj, id, content] : [obj, id]));
    }, until);
  const operate = (...list: string[]): Promise<void> => {
    const DOMOperations = list.map((description) => ({ description }));
    return say({ chatEventId: 'onMessage', text: 'x', payload: { DOMOperations } });
  };

  test('a page gets its settings, and may not change what it is allowed', async () => {
    await open({ DOMAccess: 'r' });
    // The settings come in this order, and one that was not given is still sent, with empty
    // params.
    expect(await heard()).toEqual([
      ['changetitle', { title: 'Bot' }],
      ['changeicon', {}],
      ['showmicrophone', { show: true }],
      ['changecss', {}],
    ]);
    // Tries to raise its own right from reading to writing. Had it worked, the assignment two
    // steps below would change the field to 12.
    await say({ chatEventId: 'chgProp', name: 'DOMAccess', value: 'rw' });
    await say({ chatEventId: 'close' });
    // Two of the four are answered: a value that exists, and an unknown property, whose answer has
    // no value. The assignment lacks the right, and no element matches the path through Other.
    await operate('Card.Total.value', 'Card.Total.view', 'Card.Total.value=12', 'Other.Total.value');
    // The operations are taken out of the payload before the message goes to the server.
    expect(await told('onMessage')).toEqual([['it', 'onMessage', { text: 'x', payload: {} }]]);
    expect(await heard()).toEqual([
      ['getproperty', { objectName: 'Total', propertyName: 'value', propertyValue: 7 }],
      ['getproperty', { objectName: 'Total', propertyName: 'view' }],
    ]);
    expect(await page.inputValue('#total')).toBe('7');
  });

  test('with permission it changes a field as the user would', async () => {
    await open({ DOMAccess: 'rw' });
    await operate('Card.Total.value=12');
    // The field reports the change itself, next to the chat's own 'onMessage', hence a check for
    // one entry among several.
    expect(await told('onMessage')).toContainEqual(['total', 'onChange', expect.anything()]);
    expect(await page.inputValue('#total')).toBe('12');
  });

  test('texts are spoken one after another, also where nothing can speak', async () => {
    await open({});
    // Takes away the settings sent at the start, so that the last check sees only what speaking
    // has caused.
    await heard();
    await page.evaluate(() => {
      const { device } = Client.mainFrame;
      const spoken: unknown[] = [];
      Object.assign(globalThis, { spoken });
      device.processRequest = ({ cnt }) => {
        const { text } = (cnt as { msg: { text: string } }).msg;
        spoken.push(text);
        // Only 'two' is answered at once, and with an error; the others stay open until the test
        // answers them.
        if (text === 'two') device.onMessage({ id: 'speakCB', content: { error: 'Plugin not available' } });
      };
    });
    for (const speak of ['one', 'two', 'three']) await say({ chatEventId: 'onMessage', speak });
    // All three must have arrived before the first answer, so that two of them are waiting.
    await page.evaluate(() =>
      untilTrue(() => screenServer.received.flat().filter(({ id }) => id === 'onMessage').length === 3),
    );
    const answer = (): Promise<unknown> =>
      page.evaluate(() => {
        Client.mainFrame.device.onMessage({ id: 'speakCB', content: { result: true } });
        return Reflect.get(window, 'spoken') as unknown;
      });
    // One answer is enough for both: it ends 'one', 'two' fails within its own request, and
    // 'three' follows.
    expect(await answer()).toEqual(['one', 'two', 'three']);
    // After the last text an empty one goes to the device, and the page is told once to start
    // listening.
    expect(await answer()).toEqual(['one', 'two', 'three', '']);
    expect(await heard()).toEqual([['startlistening', undefined]]);
  });

  test('the page learns that nothing was heard, and the bot speaks on after that', async () => {
    await open({});
    await heard();
    await page.evaluate(() => {
      const asked: unknown[] = [];
      Object.assign(globalThis, { asked });
      // Records the text of a request to speak, and the id of any other request.
      Client.mainFrame.device.processRequest = ({ id, cnt }) =>
        asked.push((cnt as { msg?: { text: string } }).msg?.text ?? id);
    });
    const answer = (id: string, result?: unknown): Promise<void> =>
      page.evaluate((message) => Client.mainFrame.device.onMessage(message), { id, content: { result } });
    await say({ chatEventId: 'onMessage', speak: 'one' });
    await say({ chatEventId: 'onStartListening' });
    await told('onStartListening');
    // Each answer leads to the next request: permission, then listening, then its stop. The empty
    // list stands for nothing heard, and the page gets its result without a text.
    await answer('hasPermissionCB', true);
    await answer('startListeningCB', []);
    await answer('stopListeningCB');
    expect(await heard()).toEqual([['listeningresult', { cancel: false }]]);
    await say({ chatEventId: 'onMessage', speak: 'two' });
    await told('onMessage');
    await answer('speakCB');
    const asked = ['one', 'hasPermission', 'startListening', 'stopListening', 'two'];
    expect(await page.evaluate('asked')).toEqual(asked);
  });

  test('neither typing in the frame nor its end is a pause of the app', async () => {
    await open({});
    // The click moves the focus into the frame, so the outer window loses it although the user is
    // still in the app.
    await page.frames()[1]!.click('input');
    await page.waitForTimeout(700);
    await page.evaluate(() => Client.mainFrame.views[0]!.close());
    await page.waitForTimeout(700);
    // Opening has already taken 'onLoad' from the list, so any entry here would come from the
    // typing or from closing the view.
    expect(await page.evaluate(() => screenServer.events())).toEqual([]);
  });
});
