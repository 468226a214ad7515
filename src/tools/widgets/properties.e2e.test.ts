import path from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Browser, CDPSession, Page } from 'playwright-core';
import { afterAll, beforeAll, expect } from 'vitest';
import { byChance } from '../../../test/setup/chance.ts';
import { describeInChromium, launchChromium } from '../../../test/setup/chromium.ts';
import type {} from '../../../test/setup/client-page.ts';
import { pictureOf } from '../../../test/setup/picture.ts';
import { bsRequirements } from '../../shared/widgets/bs/requirements.ts';
import { mdRequirements } from '../../shared/widgets/md/requirements.ts';
import type { ElementConfig } from '../../shared/wire/element-config.ts';
import { examples } from './examples/index.ts';

/** What a widget is, and what it reads only when it is made, or when those inside it are. */
const fixed: Record<string, readonly string[]> = {
  any: ['id', 'c', 'class', 'type', 'tag', 'layout', 'itemSide', 'ripple', 'children', 'events', 'elements'],
  AppBanner: ['force', 'itunesAppId', 'title', 'author'],
  Autocomplete: ['canFilter'],
  BSGroup: ['justified', 'name'],
  BSNavLink: ['active'], // a tab takes it from the others
  BSPanel: ['collapsed'], // the kit leaves marks of its movement, which nobody sees
  Interactable: ['dragAcceptedElements', 'resizeAcceptedElements', 'dropAcceptedElements'], // it tells only of those that it was made with
  IonNavController: ['selectedPage'], // pages that have shown keep the margins that they had
  IonRadio: ['value'], // its list keeps the value that was chosen
  IonRange: ['dualKnobs'],
  IonToolbar: ['className'], // with which it looks where it stands
  MDContent: ['default'],
  MDHeaderRow: ['tabBar'],
  MDTabPanel: ['default'],
};

/** What every widget may have. */
const common = { className: 'mine', errorText: 'Wrong', disabled: true };

/** Examples that show other sites, or move by themselves, are never the same twice. */
const restless = ['map', 'hostedChart', 'chat', 'videoCall', 'payment', 'carousel', 'scroller'];
const names = Object.keys(examples).filter((name) => !restless.includes(name));

const below = (elements: readonly ElementConfig[] = []): ElementConfig[] =>
  elements.flatMap((one) => [one, ...below((one.children ?? one['elements']) as ElementConfig[])]);
const classOf = (element: ElementConfig): string => String(element.c ?? element['class']);

const places = names.flatMap((name) =>
  below(examples[name]!.elements).map((one, place) => ({ name, place, kind: classOf(one) })),
);
const kinds = [...new Set(places.map(({ kind }) => kind))];

const everything = below(Object.values(examples).flatMap(({ elements }) => elements));

/** Records that keep their other entries. */
const merged = ['s', 'style', 'data', 'options of a Switch'];

/** What a property may have been before: nothing, null, or what another such widget has. */
function formerValues(element: ElementConfig, name: string): unknown[] {
  if (merged.includes(name) || merged.includes(`${name} of a ${classOf(element)}`)) return [undefined];
  const others = everything.filter((one) => classOf(one) === classOf(element) && name in one);
  return [undefined, null, ...others.map((one) => one[name])];
}

const phone =
  'Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 Chrome/120.0.0.0 Mobile Safari/537.36';

/** What a finger does at a widget: where it goes, for how long it stays, and how often it does so. */
const gestures = {
  tap: [0, 0, 0],
  'double tap': [0, 0, 0, 2],
  'long press': [0, 0, 600],
  'swipe left': [-120, 0, 0],
  'swipe right': [120, 0, 0],
  drag: [40, 60, 300],
} satisfies Record<string, [dx: number, dy: number, ms: number, times?: number]>;
const heard = ['onClick', 'onDblclick', 'onContextmenu', 'onSwipe', 'onPan'];

interface Screen {
  name: string;
  elements: ElementConfig[];
  options: object | undefined;
  /** What the user does, at which widget, and whether it is before the change. */
  gesture: keyof typeof gestures;
  at: string;
  isFirst: boolean;
}

describeInChromium('widgets', () => {
  let browser: Browser;
  let page: Page;
  let finger: CDPSession;
  /** Of the touches, in seconds: what is a double tap or a throw doesn't depend on the machine. */
  let time = Date.now() / 1000;
  beforeAll(async () => {
    browser = await launchChromium(['--allow-file-access-from-files']);
    const viewport = { width: 390, height: 844 };
    page = await browser.newPage({ viewport, hasTouch: true, isMobile: true, userAgent: phone });
    finger = await page.context().newCDPSession(page);
    await page.clock.install();
    await page.goto(`${pathToFileURL(path.resolve('dist/www/widgets.html')).href}?show=simple`);
    await page.addStyleTag({ content: '* { transition: none !important; animation: none !important }' });
    await page.evaluate(
      `globalThis.told = document.querySelector('#tools ol'); document.getElementById('tools').remove();
       globalThis.pictureOf = ${String(pictureOf)};
       for (const one of [window, document]) one.onblur = one.onfocus = null; // the app would pause while a frame has the focus
       Object.defineProperty(Event.prototype, 'timeStamp', { get: () => performance.now() }); // as the clock has it`,
    );
  });
  afterAll(() => browser?.close());

  const rest = async (): Promise<void> => {
    await page.clock.runFor(1000);
    await page.evaluate(async () => {
      await Promise.allSettled([...document.images].map((image) => image.decode()));
      for (let frame = 0; frame < 2; frame++)
        // sizes are told with the next one
        await new Promise((done) => new ResizeObserver(done).observe(document.body));
    });
    await page.clock.runFor(1000);
  };

  async function touch(
    id: string,
    [dx, dy, ms, times = 1]: (typeof gestures)[keyof typeof gestures],
  ): Promise<void> {
    const node = await page.evaluateHandle((it) => Client.eleMap[it]!['domObj'] as HTMLElement, id);
    await node.evaluate((one) => one.scrollIntoView({ block: 'center', inline: 'center' }));
    await rest(); // a touch right after a scroll only ends that
    const place = await node.evaluate((one) => {
      const { x, y, width, height } = one.getBoundingClientRect();
      return width && height ? { x: Math.round(x + width / 2), y: Math.round(y + height / 2) } : undefined;
    });
    if (!place) return;
    const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...points: object[]) =>
      finger.send('Input.dispatchTouchEvent', { type, timestamp: (time += 0.01), touchPoints: points as [] });
    // On a slow machine a swipe would be too slow to be one, and the present be over before it is set.
    await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 10_000);
    time += 1;
    for (let count = 0; count < times; count++) {
      await send('touchStart', place);
      await page.clock.runFor(ms);
      if (ms && !dx) await new Promise((done) => setTimeout(done, ms)); // the browser has a clock of its own
      for (let part = 1; part <= 5 && (dx || dy); part++) {
        await send('touchMove', { x: place.x + (dx * part) / 5, y: place.y + (dy * part) / 5 });
        await page.clock.runFor(16);
      }
      // The page would go on moving under a finger that leaves it in a hurry, and the next tap would only stop that.
      time += 0.1;
      await send('touchEnd');
      await page.clock.runFor(100);
    }
    await page.clock.resume();
  }

  /** Shows a screen, changes a widget there when that is asked for, and gives what can be seen and heard in the end. */
  async function picture(screen: Screen, id?: string, cnt?: object): Promise<string> {
    const { name, elements, options, gesture, at, isFirst } = screen;
    const req = { ...bsRequirements, ...mdRequirements, ...examples[name]!.requirements };
    await page.evaluate(() => {
      for (const open of [...Client.mainFrame.views]) open.close();
      document.getSelection()!.removeAllRanges(); // texts that are tapped tell where it is
    });
    await page.clock.runFor(1000);
    await page.evaluate(
      (view) => {
        document.getElementById('app-ui')!.replaceChildren();
        Client.mainFrame.processRequest([{ id: 'openView', cnt: view }]);
      },
      { id: 'view', type: 'view', req, elements, options },
    );
    await page.waitForFunction(() => Client.mainFrame.views.length);
    await rest();
    const play = async (): Promise<void> => {
      await page.evaluate('told.replaceChildren()');
      await touch(at, gestures[gesture]);
      await rest();
    };
    if (isFirst) await play();
    if (id) {
      await page.evaluate((command) => Client.mainFrame.processRequest([command]), {
        obj: id,
        id: 'ue',
        cnt,
      });
      await rest();
    }
    if (!isFirst) await play();
    const seen = await page.evaluate<string>(`[
      ...new Set([...told.children].map(({ textContent }) => textContent.split(' ').slice(0, 2).join(' '))),
      pictureOf(document.body, (id) => id in Client.eleMap),
    ].join('\\n')`);
    // No sheet knows these classes, which come only with other ones, nor shows the mark under a tab, nor gives a bar in a box
    // over the page room for the status bar.
    const unseen = /container-table |item-label-fixed |(?<=tab-highlight class=animate) style=.*/g;
    return (options ? seen.replaceAll('statusbar-padding ', '') : seen).replaceAll(unseen, '');
  }

  byChance(
    'a property that comes later, or comes again, is the same as one from the start',
    30,
    async (chance) => {
      const kind = chance.pick(kinds); // so that the rare ones have their turn, too
      const { name, place } = chance.pick(places.filter((one) => one.kind === kind));
      const elements = structuredClone(examples[name]!.elements);
      for (const one of below(elements)) {
        delete one.animations; // they take as long as pictures need to load
        delete one['duration']; // a movement would end in the middle of a gesture
        delete one['autoStart']; // slides that move by themselves are never the same twice
        if (classOf(one) === 'SignaturePad') Object.assign(one, { minWidth: 1, maxWidth: 1 }); // a slow hand draws thick lines
      }
      const element = below(elements)[place]!;
      const touched = chance.below(2) ? element : chance.pick(below(elements));
      touched.events = [...new Set([...(touched.events ?? []), ...heard])];
      const own = [...fixed['any']!, ...(fixed[classOf(element)] ?? [])];
      const property = chance.pick(
        Object.keys({ ...common, ...element }).filter((one) => !own.includes(one)),
      );
      const value = (element[property] ??= common[property as keyof typeof common]);
      const former = chance.pick(formerValues(element, property));
      chance.steps.push(
        `${name}: ${property} of ${element.id}, a ${classOf(element)}, was ${JSON.stringify(former)}`,
      );
      const screen: Screen = {
        name,
        elements,
        options: chance.below(4) ? undefined : { mode: 'popup' },
        gesture: chance.pick(Object.keys(gestures) as (keyof typeof gestures)[]),
        at: touched.id,
        isFirst: value === 'mine' && former === undefined && chance.below(4) > 0, // no sheet knows that class
      };
      const { gesture, at, options, isFirst } = screen;
      chance.steps.push(
        `${gesture} at ${at} ${isFirst ? 'before' : 'after'}${options ? ', in a popup' : ''}`,
      );
      // Both begin in the same minute, which some fields show when they open.
      await page.clock.fastForward(60_000 - (await page.evaluate(() => Date.now() % 60_000)));
      const whole = await picture(screen);
      if (former === undefined) delete element[property];
      else element[property] = former;
      expect(await picture(screen, element.id, { [property]: value })).toEqual(whole);
    },
  );
});
