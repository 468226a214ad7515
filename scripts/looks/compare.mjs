// Says which widgets look different since record.mjs has kept the screens: `node scripts/looks/compare.mjs [part of a name]`,
// at rest and pressed, with the styles behind it. Pictures of what differs go to dist/looks/pictures.
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { chromium } from 'playwright-core';

const [wanted = ''] = process.argv.slice(2);
const { SCREENS: screens = 'dist/looks/screens', BEFORE: before = 'dist/looks/www' } = process.env;
const builds = [before, 'dist/www'];
const out = 'dist/looks/pictures';
const types = { '.css': 'text/css', '.svg': 'image/svg+xml' };

/** The side of the squares in which pixels that differ are counted. */
const cell = 4;

/** The squares that differ with their pixels, and a picture of both sides beside the difference. Runs in the page. */
async function compare([one, other, size]) {
  const load = async (data) => createImageBitmap(await (await fetch(`data:image/png;base64,${data}`)).blob());
  const [old, now] = await Promise.all([load(one), load(other)]);
  const { width, height } = old;
  const canvas = Object.assign(document.createElement('canvas'), { width: 3 * width, height });
  const context = canvas.getContext('2d', { willReadFrequently: true });
  [old, now, now].forEach((image, place) => context.drawImage(image, place * width, 0));
  const [a, b, shown] = [0, 1, 2].map((place) => context.getImageData(place * width, 0, width, height));
  const cells = {};
  for (let at = 0; at < width * height; at++) {
    const isOther = [0, 1, 2].some((part) => Math.abs(a.data[4 * at + part] - b.data[4 * at + part]) > 8);
    const grey = b.data[4 * at] / 4 + 190;
    shown.data.set(isOther ? [255, 0, 0] : [grey, grey, grey], 4 * at);
    if (!isOther) continue;
    const place = `${Math.floor((at % width) / size)},${Math.floor(at / width / size)}`;
    cells[place] = (cells[place] ?? 0) + 1;
  }
  context.putImageData(shown, 2 * width, 0);
  return [cells, canvas.toDataURL().split(',')[1]];
}

/** The widgets that the squares belong to: a name, the place among all, the pixels. Runs in the page. */
function owners([cells, size]) {
  const all = [...document.querySelectorAll('[data-widget]')];
  const nameOf = (node) => {
    if (!node) return 'page';
    const own = [...node.classList].find((name) => !/^(disable-hover|activated)$/.test(name));
    return node.localName.startsWith('ion-') || !own ? node.localName : `${node.localName}.${own}`;
  };
  const found = {};
  for (const [place, count] of Object.entries(cells)) {
    const [x, y] = place.split(',').map((at) => (Number(at) + 0.5) * size);
    const at = all.indexOf(document.elementFromPoint(x, y)?.closest('[data-widget]'));
    found[at] = (found[at] ?? 0) + count;
  }
  return Object.entries(found).map(([at, count]) => [nameOf(all[at]), Number(at), count]);
}

const press = () => {
  for (const node of document.querySelectorAll('[click-delay]')) node.classList.add('activated');
};

/** The computed styles of a widget's nodes. Runs in the page. */
function stylesOf(place) {
  const root = [...document.querySelectorAll('[data-widget]')][place];
  const inside = [root, ...root.querySelectorAll('*')].filter(
    (node) => node.closest('[data-widget]') === root,
  );
  return inside.slice(0, 40).flatMap((node) =>
    ['', '::before', '::after'].map((part) => {
      const style = getComputedStyle(node, part);
      const isThere = !part || style.content !== 'none';
      const values = [...style].map((key) => [key, style.getPropertyValue(key)]);
      return [
        (node.className || node.localName) + part,
        isThere ? Object.fromEntries(values) : { content: 'none' },
      ];
    }),
  );
}

/** What only follows from other styles, or nobody sees. */
const follows =
  /^(--.*|transition.*|accent-color|appearance|speak|list-style-type|width|height|inline-size|block-size|perspective-origin|transform-origin|top|left|right|bottom|inset.*|.*-(block|inline)(-.*)?)$/;

const reasonsOf = (old, now) =>
  old.flatMap(([name, style], at) => {
    const other = now[at]?.[1] ?? {};
    return Object.keys(other)
      .filter((key) => key in style && style[key] !== other[key] && !follows.test(key))
      .filter((key) => key === 'color' || style[key] !== style.color || other[key] !== other.color)
      .map((key) => `${name} { ${key}: ${style[key]} -> ${other[key]} }`);
  });

const browser = await chromium.launch({
  executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
  args: ['--no-sandbox', '--font-render-hinting=none'],
});

/** A page whose addresses lead into a build's folder. */
async function pageOf(www) {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
  page.setDefaultTimeout(60_000); // machines may be busy
  await page.route('**/*', async (route) => {
    const file = decodeURIComponent(new URL(route.request().url()).pathname.slice(1));
    if (file.endsWith('.html')) return route.fulfill({ path: path.join(screens, file) });
    const body = await readFile(path.join(www, file.replace(/^(md|ios)\//, ''))).catch(() => undefined);
    await (body ? route.fulfill({ body, contentType: types[path.extname(file)] }) : route.abort());
  });
  return page;
}

const widgets = new Map();
let same = 0;

async function compareShown(pages, look, name) {
  const shots = await Promise.all(pages.map((page) => page.screenshot({ animations: 'disabled' })));
  const texts = shots.map((shot) => shot.toString('base64'));
  const [cells, picture] = texts[0] === texts[1] ? [{}] : await pages[1].evaluate(compare, [...texts, cell]);
  if (!Object.keys(cells).length) {
    same++;
    return;
  }
  await writeFile(path.join(out, `${name}.png`), picture, 'base64');
  for (const [widget, place, count] of await pages[1].evaluate(owners, [cells, cell])) {
    const key = `${look} ${widget}`;
    const entry = widgets.get(key) ?? { pixels: 0, most: 0, screen: '', reasons: new Set(), looks: 0 };
    widgets.set(key, entry);
    entry.pixels += count;
    if (count > entry.most) Object.assign(entry, { most: count, screen: name });
    if (place < 0 || entry.looks++ > 3) continue; // a few of them tell all
    const [old, now] = await Promise.all(pages.map((page) => page.evaluate(stylesOf, place)));
    for (const reason of reasonsOf(old, now)) entry.reasons.add(reason);
  }
}

const jobs = [];
for (const look of ['md', 'ios'])
  for (const file of await readdir(path.join(screens, look)))
    if (`${look} ${file}`.includes(wanted)) jobs.push([look, file]);
await rm(out, { recursive: true, force: true });
await mkdir(out, { recursive: true });

async function work() {
  const pages = await Promise.all(builds.map(pageOf));
  for (let job; (job = jobs.shift());) {
    const [look, file] = job;
    const name = `${look} ${file.replace('.html', '')}`;
    await Promise.all(pages.map((page) => page.goto(`http://looks.test/${look}/${file}`)));
    await Promise.all(pages.map((page) => page.evaluate('document.fonts.ready.then(() => {})')));
    await compareShown(pages, look, name);
    for (const page of pages) await page.evaluate(press);
    await compareShown(pages, look, `${name} pressed`);
  }
}
await Promise.all(Array.from({ length: 4 }, work));
await browser.close();

const moved = [];
for (const [widget, { pixels, screen, reasons }] of [...widgets].toSorted(
  (a, b) => b[1].pixels - a[1].pixels,
)) {
  if (!reasons.size) {
    moved.push(widget);
    continue;
  }
  console.log(`${widget}: ${pixels} pixels, most on "${screen}"`);
  for (const reason of [...reasons].slice(0, 12)) console.log(`    ${reason}`);
}
if (moved.length) console.log(`only moved by others: ${moved.join(', ')}`);
console.log(`${same} pictures are the same`);
