/*
 * Prints real pages in Chromium and judges from the PDF what they could load. A temporary folder
 * and a local site offer the same style sheet, which makes a page 250vh high: three printed pages
 * mean that the sheet was read, one that it was not. The folder, the site and the client are set
 * up once and shared by all tests, so the browser is closed before the folder goes.
 */
import fs from 'node:fs/promises';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { describeInChromium } from '../../../../test/setup/chromium.ts';
import { FakeClient, startProcess } from '../../../../test/setup/session.ts';
import { outcome } from '../../../../test/setup/waiting.ts';
import { state } from '../../core/process/state.ts';
import type { DevicePlugins } from '../../core/services.ts';
import type { PdfOptions } from '../../device/cloud.ts';
import type { File } from '../../fs/file.ts';
import { NodeDriver } from '../../fs/node/node-driver.ts';
import '../register.ts';
import { closeBrowser } from './chromium.ts';

/** A style sheet that stretches a page over three: so a document tells what it could read. */
const longPage = 'body { height: 250vh }';
const linked = (href: string): string => `<link rel="stylesheet" href="${href}"><p>Modulo`;

/**
 * Paths that reached the site, so that a test can tell a request that was made and refused from
 * one never made.
 */
const asked: string[] = [];
const site = http.createServer((request, response) => {
  asked.push(request.url!);
  const send = (type: string, text: string): void =>
    void response.writeHead(200, { 'Content-Type': type }).end(text);
  if (request.url === '/club/form') send('text/html', linked('/long.css'));
  else if (request.url === '/long.css') send('text/css', longPage);
  else if (request.url === '/moved.css') response.writeHead(302, { Location: '/long.css' }).end();
  else response.writeHead(404).end();
});

let folder: string;
let origin: string;
let pdf: DevicePlugins['pdf'];

beforeAll(async () => {
  folder = await fs.mkdtemp(path.join(os.tmpdir(), 'pdf-'));
  // The private folder gets the sheet too: a single printed page then means that it was refused,
  // not that it was missing.
  for (const place of ['files/private', 'files/styles', 'resources']) {
    await fs.mkdir(path.join(folder, place), { recursive: true });
    await fs.writeFile(path.join(folder, place, 'long.css'), longPage);
  }
  // Port 0 lets the system pick a free one, so the origin is known only after listening has begun.
  await new Promise<void>((done) => void site.listen(0, '127.0.0.1', done));
  origin = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;
  startProcess();
  state.fs = new NodeDriver({ rootPath: folder }) as never;
  const client = new FakeClient();
  await client.start();
  ({ pdf } = client.session.device);
});
afterAll(async () => {
  await closeBrowser();
  site.close();
  await fs.rm(folder, { recursive: true });
});

/** How many pages a document has, and how wide and high they are in points. */
function readPdf(document: Buffer): [pages: number, size: string | undefined] {
  // Latin-1 turns each byte into one character, so the patterns can search binary data.
  const text = document.toString('latin1');
  expect(text).toMatch(/^%PDF-/);
  // The word boundary keeps the page tree's own /Type /Pages out of the count. Fractions of the
  // size are cut off, not rounded.
  return [
    text.match(/\/Type \/Page\b/g)!.length,
    /\/MediaBox \[0 0 (\d+)[\d.]* (\d+)/.exec(text)?.slice(1).join(),
  ];
}

async function printed(html: string, options: PdfOptions = {}): Promise<ReturnType<typeof readPdf>> {
  // The type stands behind the caller's options and so wins: the outcome is a text, not a file.
  const text = await outcome(pdf.fromData(html, { ...options, type: 'base64' }));
  return readPdf(Buffer.from(text as string, 'base64'));
}

describeInChromium('a printed page', () => {
  // Options are functions because the table is read before beforeAll has set the folder and the
  // origin.
  test.each<[string, string, (() => PdfOptions)?]>([
    ['published files', 'files/styles/long.css'],
    ['resources', '/resources/long.css'],
    ['what lies beside its base', 'long.css', () => ({ base: `file://${folder}/files/styles/` })],
    ['the site that it belongs to', '/long.css', () => ({ base: `${origin}/club/` })],
  ])('reads %s', async (_, href, options) => {
    expect((await printed(linked(href), options?.()))[0]).toBe(3);
  });

  test('reads nothing else, and runs no scripts', async () => {
    // The second path hides its slashes from the URL parser and becomes
    // files/styles/../private/long.css only when decoded; %zz can't be decoded at all, which ends
    // in an aborted request.
    const own = [
      'files/private/long.css',
      'files/styles%2f..%2fprivate/long.css',
      'files/none.css',
      'files/%zz',
      `file://${folder}/files/styles/long.css`,
      `${origin}/long.css`,
    ];
    // If scripts ran, this one would stretch the document to three pages by itself.
    const script = `<script>document.write('<style>${longPage}</style>')</script>`;
    expect((await printed(own.map(linked).join('') + script))[0]).toBe(1);
    // Not asked for so far, so the check below can only be met by the print in between. That
    // request is answered with a redirect, which is not followed.
    expect(asked).not.toContain('/moved.css');
    expect((await printed(linked('/moved.css'), { base: origin }))[0]).toBe(1);
    expect(asked).toContain('/moved.css');
  });

  test('has its own size beside others, and becomes a file', async () => {
    // Both are printed at the same time, so a size that leaked from one page to the other would
    // show.
    const sizes = [{ documentSize: 'A4', orientation: 'landscape' }, { documentSize: 'A5' }] as const;
    expect(await Promise.all(sizes.map((size) => printed('<p>', size)))).toEqual([
      [1, '842,595'],
      [1, '420,595'],
    ]);
    // Without a file name, a generated id of 36 characters names the file.
    const file = (await outcome(pdf.fromData('<p>Modulo'))) as File;
    expect(file.path).toMatch(/^[\da-f-]{36}\.pdf$/);
    readPdf(await fs.readFile(path.join(folder, 'files', file.path)));
  });

  test('comes from an address', async () => {
    // The link /long.css works because the address's origin becomes the base of the fetched text.
    const file = (await outcome(pdf.fromURL(`${origin}/club/form`, { filename: 'form.pdf' }))) as File;
    expect(readPdf(await fs.readFile(path.join(folder, 'files', file.path)))[0]).toBe(3);
  });
});

// Each of these fails before print is called, so they need no browser.
test.each<[string, () => unknown, string]>([
  ['a missing page', () => pdf.fromURL(`${origin}/none`), 'the request failed with code 404'],
  [
    'a file',
    () => pdf.fromURL(`file://${folder}/files/private/long.css`),
    'Only pages with an http or https address',
  ],
  ['a name outside the files', () => pdf.fromData('<p>', { filename: '../../x.pdf' }), 'Invalid path'],
])('%s is refused', async (_, print, message) => {
  await expect(outcome(print() as never)).rejects.toThrow(message);
});
