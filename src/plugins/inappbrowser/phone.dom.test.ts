import { beforeEach, expect, test, vi } from 'vitest';
import { PhoneApp } from '../../../test/setup/phone-app.ts';
import type { DirectoryEntry } from '../../web/files/entries.ts';
import { lend } from '../../web/phone/host.ts';
import './phone.ts';

const calls: unknown[][] = [];
let isLoaded: boolean;
let platform: string;

beforeEach(() => {
  calls.length = 0;
  isLoaded = true;
  lend({
    device: { read: () => ({ platform, uuid: '', model: '', version: '' }), name: async () => '' },
    browser: {
      open(url, target) {
        calls.push([target, url]);
        return { close: () => void calls.push(['closed', url]) };
      },
    },
    viewer: {
      folder: async () =>
        ({ getFile: (name, _, ok) => ok(name as never) }) as Partial<DirectoryEntry> as DirectoryEntry,
      open: async (document, type) => void calls.push([type, document]),
    },
    transfer: {
      async download(url, file) {
        calls.push(['load', url, file]);
        if (!isLoaded) throw new Error('CONNECTION_ERR');
      },
      upload: () => Promise.reject(),
    },
  });
});

const pdf = 'https://club.test/a/Lo%20statuto d.PDF?v=1';
const escaped = 'https://club.test/a/Lo%20statuto%20d.PDF?v=1';
const load = ['load', escaped, 'Lostatutod.PDF'];

test.each<[string, string, object, unknown[][]]>([
  ['a PDF', 'Android', { href: pdf }, [load, ['application/pdf', 'Lostatutod.PDF']]],
  ['a PDF', 'iOS', { href: pdf }, [['_blank', pdf]]],
  ['a PDF for the system', 'Android', { href: pdf, target: '_system' }, [['_system', pdf]]],
  ['a PDF without a scheme', 'Android', { href: '/x/a.pdf' }, [['application/pdf', '/x/a.pdf']]],
  ['nothing', 'iOS', {}, [['_blank', '']]],
  [
    "a page in the launcher's place",
    'iOS',
    { href: 'https://x.test/', target: '_self' },
    [['_blank', 'https://x.test/']],
  ],
])('%s on %s', async (_, on, command, expected) => {
  platform = on;
  const app = new PhoneApp();
  app.tell('inappbrowser', 'open', command);
  await vi.waitUntil(() => calls.length >= expected.length);
  expect(calls).toEqual(expected);
  expect(app.sent).toEqual([]);
});

test('a PDF that does not arrive opens as a page, and all pages close when any app stops', async () => {
  [platform, isLoaded] = ['Android', false];
  new PhoneApp().stop();
  calls.length = 0;
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  new PhoneApp().tell('inappbrowser', 'open', { href: pdf });
  await vi.waitUntil(() => calls.length > 1);
  new PhoneApp('Other').stop();
  expect(calls).toEqual([load, ['_blank', pdf], ['closed', pdf]]);
});

test("an iPhone opens the app's own PDFs, which only the launcher can load", async () => {
  platform = 'iOS';
  calls.length = 0;
  vi.stubGlobal('location', { origin: 'app://localhost' });
  vi.stubGlobal('fetch', async (url: string) => {
    calls.push(['fetch', url]);
    return new Response('');
  });
  const file = { createWriter: (ok: (writer: object) => void) => ok({ length: 0 }) };
  const folder = { getFile: (_name, _, ok) => ok(file as never) } as Partial<DirectoryEntry>;
  const open = async (...call: unknown[]) => void calls.push(call);
  lend({ viewer: { folder: async () => folder as DirectoryEntry, open } });
  const href = 'app://localhost/_app_file_/apps/Club/client/a.pdf';
  new PhoneApp().tell('inappbrowser', 'open', { href });
  await vi.waitUntil(() => calls.length > 1);
  vi.unstubAllGlobals();
  expect(calls).toEqual([
    ['fetch', href],
    [file, 'application/pdf'],
  ]);
});
