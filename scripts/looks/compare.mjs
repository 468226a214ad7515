// Says which widgets look different with the style sheets of another build: `node scripts/looks.mjs OLD [NEW] [part of a
// name]`. Both are folders like dist/www. The screens stand in test/looks as they were kept; pictures go to dist/looks.
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { chromium } from 'playwright-core';

const [before, after = 'dist/www', wanted = ''] = process.argv.slice(2);
const {
  SCREENS: screens = '/tmp/look/screens',
  OUT: out = 'dist/looks',
  CHROMIUM: executablePath = '/usr/bin/chromium-headless-shell',
} = process.env;
const cell = 4;

/** Pixels that differ, counted in cells, and a picture of both sides with those pixels red. Runs in a page. */
async function compare([one, other, size]) {
  const load = async (data) => createImageBitmap(await (await fetch(`data:image/png;base64,${data}`)).blob());
  const [a, b] = await Promise.all([load(one), load(other)]);
  const { width, height } = a;
  const canvas = Object.assign(document.createElement('canvas'), { width: 3 * width, height });
  const context = canvas.getContext('2d', { willReadFrequently: true });
  [a, b, b].forEach((image, place) => context.drawImage(image, place * width, 0));
  const pixels = [0, 1, 2].map((place) => context.getImageData(place * width, 0, width, height));
  const cells = {};
  for (let at = 0; at < width * height; at++) {
    const far = [0, 1, 2].some((c) => Math.abs(pixels[0].data[4 * at + c] - pixels[1].data[4 * at + c]) > 8);
    pixels[2].data.set(
      far
        ? [255, 0, 0, 255]
        : [pixels[1].data[4 * at] / 4 + 190, 0, 0].fill(pixels[1].data[4 * at] / 4 + 190),
      4 * at,
    );
    if (!far) continue;
    const place = `${Math.floor((at % width) / size)},${Math.floor(at / width / size)}`;
    cells[place] = (cells[place] ?? 0) + 1;
  }
  context.putImageData(pixels[2], 2 * width, 0);
  return [cells, canvas.toDataURL().split(',')[1]];
}

/** Whose cells they are: the widgets' names and places among all, with their pixels. Runs in a page. */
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

const press = () =>
  document.querySelectorAll('[click-delay]').forEach((node) => node.classList.add('activated'));

/** The computed styles of a widget's nodes. Runs in a page. */
function stylesOf(place) {
  const root = [...document.querySelectorAll('[data-widget]')][place];
  const inside = root
    ? [root, ...root.querySelectorAll('*')].filter((node) => node.closest('[data-widget]') === root)
    : [];
  return inside.slice(0, 40).flatMap((node) =>
    ['', '::before', '::after'].map((part) => {
      const style = getComputedStyle(node, part);
      const name = (node.className || node.localName) + part;
      const valueOf = (key) => style.getPropertyValue(key).replace('matrix(1, 0, 0, 1, 0, 0)', 'none');
      return [
        name,
        part && style.content === 'none'
          ? { content: 'none' }
          : Object.fromEntries([...style].map((key) => [key, valueOf(key)])),
      ];
    }),
  );
}

const follows =
  /^(--.*|transition.*|accent-color|appearance|speak|text-rendering|list-style-type|width|height|inline-size|block-size|perspective-origin|transform-origin|top|left|right|bottom|inset.*|.*-(block|inline)(-.*)?)$/;

/** What in the styles of both sides differs, apart from what only follows from the rest. */
function reasons(old, now) {
  return old.flatMap(([name, style], at) =>
    Object.keys(now[at]?.[1] ?? {})
      .filter((key) => key in style)
      .filter((key) => style[key] !== now[at]?.[1][key] && !follows.test(key))
      .filter(
        (key) => key === 'color' || style[key] !== style.color || now[at]?.[1][key] !== now[at]?.[1].color,
      )
      .map((key) => `${name} { ${key}: ${style[key]} -> ${now[at]?.[1][key]} }`),
  );
}

const browser = await chromium.launch({
  executablePath,
  args: ['--no-sandbox', '--font-render-hinting=none'],
});
const types = { '.css': 'text/css', '.svg': 'image/svg+xml' };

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
const jobs = (
  await Promise.all(
    ['md', 'ios'].map(async (look) => (await readdir(path.join(screens, look))).map((file) => [look, file])),
  )
)
  .flat()
  .filter((job) => job.join(' ').includes(wanted));
await rm(out, { recursive: true, force: true });
await mkdir(out, { recursive: true });
let same = 0;

async function show(pages, look, file, state) {
  const name = [look, file.replace('.html', ''), state].filter(Boolean).join(' ');
  const shots = await Promise.all(pages.map((page) => page.screenshot({ animations: 'disabled' })));
  const [cells, picture] = shots[0].equals(shots[1])
    ? [{}]
    : await pages[1].evaluate(compare, [...shots.map((shot) => shot.toString('base64')), cell]);
  if (!Object.keys(cells).length) return void same++;
  await writeFile(path.join(out, `${name}.png`), picture, 'base64');
  const found = await pages[1].evaluate(owners, [cells, cell]);
  for (const [widget, place, count] of found.toSorted((a, b) => b[2] - a[2])) {
    const key = `${look} ${widget}`;
    const entry = widgets.get(key) ?? { pixels: 0, screens: new Map(), why: new Map(), looks: 0 };
    widgets.set(key, entry);
    entry.pixels += count;
    entry.screens.set(name, (entry.screens.get(name) ?? 0) + count);
    if (place < 0 || entry.looks++ > 3) continue;
    const [old, now] = await Promise.all(pages.map((page) => page.evaluate(stylesOf, place)));
    for (const why of reasons(old, now)) entry.why.set(why, (entry.why.get(why) ?? 0) + 1);
  }
}

async function work() {
  let pages;
  for (let job; (job = jobs.shift());) {
    const [look, file] = job;
    try {
      pages ??= await Promise.all([before, after].map(pageOf));
      await Promise.all(
        pages.map((page) =>
          page.goto(`http://looks.test/${look}/${file}`, { waitUntil: 'domcontentloaded' }),
        ),
      );
      await Promise.all(pages.map((page) => page.evaluate('document.fonts.ready.then(() => {})')));
      await show(pages, look, file, '');
      for (const page of pages) await page.evaluate(press);
      await show(pages, look, file, 'pressed');
    } catch (error) {
      console.log(`${look} ${file}: ${error.message.slice(0, 200)}`);
      for (const page of pages ?? []) await page.close().catch(() => {});
      pages = undefined;
    }
  }
}
function tell() {
  const moved = [];
  for (const [widget, { pixels, screens: where, why }] of [...widgets].toSorted(
    (a, b) => b[1].pixels - a[1].pixels,
  )) {
    if (!why.size) {
      moved.push(widget);
      continue;
    }
    const [worst] = [...where].toSorted((a, b) => b[1] - a[1]);
    console.log(`${widget}: ${pixels} pixels on ${where.size} screens, most on "${worst[0]}"`);
    for (const [reason] of [...why].toSorted((a, b) => b[1] - a[1]).slice(0, 12))
      console.log(`    ${reason}`);
  }
  if (moved.length) console.log(`only moved by others: ${moved.join(', ')}`);
  console.log(`${same} pictures are the same`);
}

// Whoever has seen enough gets what has been found so far.
for (const signal of ['SIGINT', 'SIGTERM']) {
  process.on(signal, () => {
    tell();
    process.exit();
  });
}
await Promise.all(Array.from({ length: 4 }, work));
await browser.close();
tell();
