import path from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Browser, Page } from 'playwright-core';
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
  BSGroup: ['justified'],
  IonAutoComplete: ['label'],
  IonDateTime: ['label'],
  IonInput: ['label'],
  IonRange: ['dualKnobs'],
  IonSelect: ['label'],
  MDTabPanel: ['default'],
};

/** What every widget may have. */
const common = { cn: 'mine', errorText: 'Wrong', disabled: true };

/** Examples that show other sites, or move by themselves, are never the same twice. */
const restless = ['map', 'hostedChart', 'chat', 'videoCall', 'payment', 'carousel', 'scroller', 'bsMenus'];
const names = Object.keys(examples).filter((name) => !restless.includes(name));

const below = (elements: readonly ElementConfig[] = []): ElementConfig[] =>
  elements.flatMap((one) => [one, ...below((one.children ?? one['elements']) as ElementConfig[])]);
const classOf = (element: ElementConfig): string => String(element.c ?? element['class']);

const everything = below(Object.values(examples).flatMap(({ elements }) => elements));

/** What a property may have been before: nothing, null, or what another such widget has. The style keeps its other entries. */
function formerValues(element: ElementConfig, name: string): unknown[] {
  if (['s', 'style', 'data'].includes(name)) return [undefined];
  const others = everything.filter((one) => classOf(one) === classOf(element) && name in one);
  return [undefined, null, ...others.map((one) => one[name])];
}

describeInChromium('widgets', () => {
  let browser: Browser;
  let page: Page;
  beforeAll(async () => {
    browser = await launchChromium(['--allow-file-access-from-files']);
    page = await browser.newPage({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });
    await page.clock.install();
    await page.goto(`${pathToFileURL(path.resolve('dist/www/widgets.html')).href}?show=simple`);
    await page.addStyleTag({ content: '* { transition: none !important; animation: none !important }' });
    await page.evaluate(
      `document.getElementById('tools').remove(); globalThis.pictureOf = ${String(pictureOf)}`,
    );
  });
  afterAll(() => browser?.close());

  /** Shows a screen, changes a widget there when that is asked for, and gives what can be seen in the end. */
  async function picture(
    name: string,
    elements: ElementConfig[],
    id?: string,
    cnt?: object,
  ): Promise<string> {
    const req = { ...bsRequirements, ...mdRequirements, ...examples[name]!.requirements };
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
    await page.evaluate(
      (view) => {
        for (const open of [...Client.mainFrame.views]) open.close();
        document.getElementById('app-ui')!.replaceChildren();
        Client.mainFrame.processRequest([{ id: 'openView', cnt: view }]);
      },
      { id: 'view', type: 'view', req, elements },
    );
    await page.waitForFunction(() => Client.mainFrame.views.length);
    await rest();
    if (id) {
      await page.evaluate((command) => Client.mainFrame.processRequest([command]), {
        obj: id,
        id: 'ue',
        cnt,
      });
      await rest();
    }
    return page.evaluate('pictureOf(document.body, (id) => id in Client.eleMap)');
  }

  byChance(
    'a property that comes later, or comes again, is the same as one from the start',
    30,
    async (chance) => {
      const name = chance.pick(names);
      const elements = structuredClone(examples[name]!.elements);
      for (const one of below(elements)) delete one.animations; // they take as long as pictures need to load
      const element = chance.pick(below(elements));
      const own = [...fixed['any']!, ...(fixed[classOf(element)] ?? [])];
      const property = chance.pick(
        Object.keys({ ...common, ...element }).filter((one) => !own.includes(one)),
      );
      const value = (element[property] ??= common[property as keyof typeof common]);
      const former = chance.pick(formerValues(element, property));
      chance.steps.push(
        `${name}: ${property} of ${element.id}, a ${classOf(element)}, was ${JSON.stringify(former)}`,
      );
      const whole = await picture(name, elements);
      if (former === undefined) delete element[property];
      else element[property] = former;
      expect(await picture(name, elements, element.id, { [property]: value })).toEqual(whole);
    },
  );
});
