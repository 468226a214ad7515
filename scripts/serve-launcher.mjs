// Serves the launcher to browsers, with what they lack to run it as a phone does.
import { createHash } from 'node:crypto';
import { readdir, readFile } from 'node:fs/promises';
import http from 'node:http';
import path from 'node:path';

/** Where the build has put the launcher, and what browsers need beside it. */
const main = { launcher: 'phone/www', browser: 'dist/phone' };
const foldersOf = ({ launcher }) => [launcher, 'phone/platforms/browser/platform_www'];

/** Apps speak to a launcher only on a phone, so pages take themselves for one. */
const agent =
  'Mozilla/5.0 (Linux; Android 14; Phone) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/140.0.0.0 Mobile Safari/537.36';
const pageStart = `<!doctype html><script>Object.defineProperty(navigator, 'userAgent', { get: () => '${agent}' });</script>`;

const types = {
  css: 'text/css',
  html: 'text/html; charset=utf-8',
  jpg: 'image/jpeg',
  js: 'text/javascript',
  json: 'application/json',
  png: 'image/png',
  svg: 'image/svg+xml',
  wasm: 'application/wasm',
  woff2: 'font/woff2',
};

/** The file that an address names, from the first folder that has it. */
async function find(address, built) {
  if (address === '/browser.js') return readFile(`${built.browser}/browser.js`);
  if (address === '/worker.js') return worker(built);
  const name = path.normalize(address === '/' ? 'index.html' : address).replace(/^[/\\]+/, '');
  for (const folder of foldersOf(built)) {
    const content = await readFile(path.join(folder, name)).catch(() => undefined);
    if (!content) continue;
    if (!name.endsWith('.html')) return content;
    const html = content
      .toString()
      .replace('js/launcher.js"></script>', '$&<script src="browser.js"></script>');
    return pageStart + html;
  }
  return undefined;
}

/** The service worker keeps all files of the launcher. It is another one when they change, but not when only the app does. */
async function worker(built) {
  const files = ['/', '/browser.js'];
  const hash = createHash('sha256').update(await readFile(`${built.browser}/browser.js`));
  for (const folder of foldersOf(built)) {
    for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
      if (!entry.isFile() || entry.name === 'ServiceWorker.js') continue;
      const file = path.join(entry.parentPath, entry.name);
      const address = `/${path.relative(folder, file).split(path.sep).join('/')}`;
      if (!files.includes(address)) files.push(address);
      if (!address.startsWith('/apps/') && address !== '/js/config.js') hash.update(await readFile(file));
    }
  }
  const shipped = { version: hash.digest('hex').slice(0, 12), files, pageStart };
  return `self.shipped = ${JSON.stringify(shipped)};\n${await readFile(`${built.browser}/worker.js`, 'utf8')}`;
}

/** Serves the launcher and tells its origin. Tests give some files another content. */
export async function serveLauncher(port = 0, changed = async (_address) => undefined, built = main) {
  const answer = async ({ url }, response) => {
    const { pathname } = new URL(url, 'http://launcher');
    const address = decodeURIComponent(pathname);
    const content = await changed(address)
      .then((found) => found ?? find(address, built))
      .catch(() => undefined); // there is no such file
    const type = types[path.extname(pathname).slice(1)] ?? (pathname === '/' ? types.html : 'text/plain');
    response.writeHead(content === undefined ? 404 : 200, {
      'Content-Type': type,
      'Cache-Control': 'no-cache',
    });
    response.end(content);
  };
  const server = http.createServer((request, response) => void answer(request, response));
  await new Promise((done, fail) => server.once('error', fail).listen(port, done));
  return { origin: `http://localhost:${server.address().port}`, server };
}
