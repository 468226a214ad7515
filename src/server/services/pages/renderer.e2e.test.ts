/*
 * Runs the page renderer in a real Chromium against a local site whose pages change late, never
 * answer or never stop working. The tests share one folder, one client and one browser; several of
 * them check that the browser still serves others after a page was slow or stuck. Output is judged
 * by the written files: their first bytes, their paper size or their text.
 */
import fs from 'node:fs/promises';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { describeInChromium } from '../../../../test/setup/chromium.ts';
import { findProgram } from '../../../../test/setup/programs.ts';
import { textOfPdf } from '../../../../test/setup/pdf-text.ts';
import { FakeClient, startProcess } from '../../../../test/setup/session.ts';
import { outcome } from '../../../../test/setup/waiting.ts';
import { state } from '../../core/process/state.ts';
import type { File } from '../../fs/file.ts';
import { NodeDriver } from '../../fs/node/node-driver.ts';
import '../register.ts';
import { closeBrowser, withPage } from './chromium.ts';
import { PhantomJS } from './renderer.ts';

/** How long pages may take to load. */
const patience = vi.hoisted(() => ({ ms: 30_000 }));
// A getter lets a test shorten the time for modules that import it, as they read it anew at each
// use. What was computed while loading, such as the renderer's workTime, keeps the first value,
// and so does access.ts inside.
vi.mock('./access.ts', async (original) =>
  Object.defineProperty({ ...(await original<object>()) }, 'patience', { get: () => patience.ms }),
);

/**
 * The text changes 300 ms after the script runs, so what is read tells whether scripts ran and
 * were waited for.
 */
const later = `<p id="p">Early</p><script>setTimeout(() => (p.textContent = 'Late'), 300)</script>`;
const site = http.createServer((request, response) => {
  // The request stays open without an answer, which makes the caller run into its time limit.
  if (request.url === '/silent') return;
  const pages: Record<string, string> = { '/later': later, '/busy': '<script>for (;;);</script>' };
  response.writeHead(200, { 'Content-Type': 'text/html' }).end(pages[request.url!]);
});

let folder: string;
let origin: string;
let files: NodeDriver;
let pages: PhantomJS;

beforeAll(async () => {
  folder = await fs.mkdtemp(path.join(os.tmpdir(), 'render-'));
  await fs.mkdir(path.join(folder, 'files/private'), { recursive: true });
  await fs.writeFile(path.join(folder, 'files/private/secret.html'), 'Secret');
  await new Promise<void>((done) => void site.listen(0, '127.0.0.1', done));
  origin = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;
  startProcess();
  state.fs = files = new NodeDriver({ rootPath: folder }) as never;
  const client = new FakeClient();
  await client.start();
  pages = client.session.pageRenderer as PhantomJS;
});
afterAll(async () => {
  await closeBrowser();
  site.close();
  // Closing the site only stops new connections; this ends those that are still open, such as an
  // unanswered one.
  site.closeAllConnections();
  await fs.rm(folder, { recursive: true });
});

const contentOf = (file: File): Promise<Buffer> => fs.readFile(path.join(folder, 'files', file.path));

/**
 * Collects whatever the callback gets: the HTML and the status, or null and the error. It never
 * rejects, so a failure shows up in the comparison.
 */
const read = (url: string, delay: number): Promise<unknown[]> =>
  new Promise((done) => pages.getHTML(url, { delay }, (...answer) => done(answer)));
const empty = '<html><head></head><body></body></html>';

describeInChromium('the renderer', () => {
  test('reads a page after its scripts have run', async () => {
    // One second of delay is more than the script's 300 ms.
    const [html, status] = await read(`${origin}/later`, 1);
    expect([html, status]).toEqual([
      expect.stringMatching(/^<html>.*<p id="p">Late<\/p>.*<\/html>$/),
      'success',
    ]);
    // This address fails without a timeout, so open puts a new blank page in place of the
    // browser's error page.
    expect(await read('http://127.0.0.1:9/', 0)).toEqual([empty, 'fail']);
  });

  test('gives up an address that never answers', async () => {
    patience.ms = 3000;
    try {
      // Both ways of loading wait at the same time: the server's own request and the browser's.
      // Catching here at once keeps the rejection from being unhandled while the other is awaited.
      const printing = outcome(pages.app.device.pdf.fromURL(`${origin}/silent`)).catch(String);
      expect(await read(`${origin}/silent`, 0)).toEqual([empty, 'fail']);
      expect(await printing).toContain('timeout');
    } finally {
      // The object is shared, so later tests would otherwise inherit the short limit.
      patience.ms = 30_000;
    }
  });

  test('prints texts while pages of the web take long', async () => {
    let leave = (): void => {};
    const stay = new Promise<void>((done) => (leave = done));
    // Four pages with scripts fill all lanes for the web. The text can be printed only because
    // texts have lanes of their own.
    const web = Array.from({ length: 4 }, () => withPage(() => stay, { scripts: true }));
    // The waiting pages are released even if rendering fails; otherwise they would hold their
    // lanes.
    await outcome(pages.render('<p>Ciao', files.file('meanwhile.pdf'))).finally(leave);
    await Promise.all(web);
  });

  test('gives up a page that keeps the browser busy', async () => {
    // The endless script keeps the load from finishing, so the limit of 3000 ms ends the work. The
    // next line shows that another page can still be read.
    const busy = withPage((page) => page.goto(`${origin}/busy`), { scripts: true, limit: 3000 });
    await expect(busy).rejects.toThrow('not ready within 3 seconds');
    expect(await outcome(pages.getHTML(`${origin}/later`))).toContain('<p id="p">');
  });

  test.each([
    ['pdf', '%PDF-'],
    ['png', '\x89PNG'],
    ['jpeg', '\xFF\xD8'],
    ...(findProgram('gm') || process.env['CI'] === 'true' ? [['gif', 'GIF8'] as const] : []),
  ] as const)('writes texts as %s', async (fileType, beginning) => {
    // A GIF is recoded from a PNG screenshot, so it is tested where gm is found, and on CI in any
    // case: there a missing program fails the test instead of hiding it.
    const file = await outcome(pages.render('<p>Ciao', files.file(`page.${fileType}`), { fileType }));
    expect((await contentOf(file)).toString('latin1', 0, beginning.length)).toBe(beginning);
  });

  test('keeps what the paper is not told, and passes the rest on', async () => {
    const boxOf = async (layout: Record<string, unknown>): Promise<string | undefined> => {
      const file = await outcome(pages.render('<p>Ciao', files.file('page.pdf'), { layout }));
      return /\/MediaBox \[0 0 (\d+)[\d.]* (\d+)/
        .exec(String(await contentOf(file)))
        ?.slice(1)
        .join();
    };
    const outside = path.join(folder, 'outside.pdf');
    // The path is dropped before printing and the orientation becomes Chromium's landscape flag,
    // so A4 lies on its side and nothing appears outside.
    expect(await boxOf({ orientation: 'landscape', path: outside })).toBe('842,595');
    // A margin given here replaces the default one as a whole, while the orientation, not named,
    // stays portrait.
    expect(await boxOf({ format: 'A5', margin: { top: '2cm' } })).toBe('420,595');
    await expect(fs.access(outside)).rejects.toThrow();
  });

  test("shows nothing of the server's own files", async () => {
    const secret = `file://${folder}/files/private/secret.html`;
    await expect(outcome(pages.getHTML(secret))).rejects.toThrow('Only pages with an http or https address');
    // The frame points to the private file, and the late script is there to show that it does not
    // run: the PDF says Early, and nothing of Secret.
    await fs.writeFile(
      path.join(folder, 'files/form.html'),
      `<iframe src="${secret}"></iframe>Modulo${later}`,
    );
    const file = await outcome(pages.render(files.file('form.html'), files.file('form.pdf')));
    expect(textOfPdf(await contentOf(file))).toBe('ModuloEarly');
  });
});

test('what makes no sense is told at once, or as an error', async () => {
  // The first two throw during the call itself, before there is anything to wait for; the other
  // two reject once the work has started, yet before a page is opened.
  expect(() => pages.getHTML(5 as never)).toThrow('Url not valid');
  expect(() => pages.render('<p>', 'x.pdf' as never)).toThrow('No output file specified');
  await expect(outcome(pages.render(5 as never, files.file('x.pdf')))).rejects.toThrow(
    'Argument is not html nor a url',
  );
  await expect(outcome(pages.render('<p>', files.file('x.pdf', 'resource')))).rejects.toThrow('Invalid path');
});
