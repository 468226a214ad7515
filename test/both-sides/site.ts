import { readFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { pageScript } from '../../scripts/build/page-scripts.mjs';

const types: Record<string, string> = { html: 'text/html', css: 'text/css', wasm: 'application/wasm' };

/** The built pages, with a test's own app in place of the example's: its module in this folder, and the name of its screen. */
export async function startSite(app: string, screen: string): Promise<{ site: Server; origin: string }> {
  const { text } = await pageScript([`../test/both-sides/${app}`], { minify: true, names: false });
  const replaced: Record<string, string> = {
    '/www/classes.js': `OfflineBuild = true; App.classesToLoad = ['../server/classes/Test/${screen}'];`,
    [`/server/classes/Test/${screen}.js`]: text,
    '/server/app.js': '',
    '/favicon.ico': '',
    '/resources/rules.acs': `* {\n Test.${screen}.secret.visible: false\n}`,
  };
  const site = createServer((request, response) => {
    const { pathname } = new URL(request.url!, 'http://site');
    const type = types[pathname.split('.').at(-1)!] ?? 'text/javascript';
    const send = (status: number, content: string | Buffer): void =>
      void response.writeHead(status, { 'Content-Type': type }).end(content);
    if (pathname in replaced) send(200, replaced[pathname]!);
    else
      readFile(`dist/example${pathname}`).then(
        (file) => send(200, file),
        () => send(404, ''),
      );
  });
  await new Promise<void>((done) => void site.listen(0, '127.0.0.1', done));
  return { site, origin: `http://127.0.0.1:${(site.address() as AddressInfo).port}` };
}
