/*
 * Checks the banner widget against a fake server and a fake clock: its two meta tags, when the
 * banner shows, which options it passes on and where its button leads. Addresses and confirm texts
 * are collected in visited in the order they come, so a test can compare the whole path from the
 * app link to the store. The timers matter throughout: tags are written after 100 ms, and the
 * banner shows 500 ms later.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { elementOf, FakeServer, nodeOf } from '../../../test/setup/client.ts';
import type { BannerOptions } from '../../shared/widgets/base/app-banner.ts';

/**
 * The user agents differ in the marks that openSesame looks for: Chrome without Version/, Firefox,
 * and a web view that has both Chrome and Version/.
 */
const chrome = 'Mozilla/5.0 (Linux; Android 13) AppleWebKit/537.36 Chrome/120.0.0.0 Mobile Safari/537.36';
const firefox = 'Mozilla/5.0 (Android 13; Mobile; rv:120.0) Gecko/120.0 Firefox/120.0';
const webView = 'Mozilla/5.0 (Linux; Android 13) Version/4.0 Chrome/120.0.0.0 Mobile Safari/537.36';
const iphone = 'Mozilla/5.0 (iPhone; CPU iPhone OS 16_0 like Mac OS X) Version/16.0 Mobile Safari/604.1';

let server: FakeServer;
let visited: unknown[];

beforeEach(() => {
  vi.useFakeTimers();
  visited = [];
  vi.spyOn(location, 'assign').mockImplementation((address) => void visited.push(String(address)));
  // push returns the new length, which is at least 1, so the question is noted and answered with
  // yes.
  vi.stubGlobal('confirm', (text: string) => Boolean(visited.push(text)));
});
afterEach(() => {
  // Closes the view while the clock is still the fake one, so the widget's tags and timers do not
  // reach the next test.
  server.send({ id: 'closeView', cnt: { id: 'view' } });
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const ids = { itunesAppId: '123', gplayAppId: 'demo.pkg' };

const open = (userAgent: string, definition: object): void => {
  // Set before the widget opens, since the client may read the user agent from then on.
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(userAgent);
  server = new FakeServer();
  server.open({ id: 'banner', class: 'AppBanner', ...ids, ...definition });
};
const button = (): HTMLAnchorElement | null => document.querySelector('.app-banner-open');
const update = (cnt: object): void => server.send({ obj: 'banner', id: 'updateElement', cnt });
/**
 * dispatchEvent returns false if a listener prevented the default, which only a cancelable event
 * allows. True means that the link itself would be followed.
 */
const press = (): boolean => button()!.dispatchEvent(new Event('click', { cancelable: true }));

test('the store ids stand in the head, and the banner comes up once', () => {
  open(chrome, { argument: 'demo://open', title: 'Demo' });
  vi.advanceTimersByTime(100);
  const tags = [...document.head.querySelectorAll('meta')].map(({ name, content }) => `${name}: ${content}`);
  expect(tags).toEqual([
    'apple-itunes-app: app-id=123, app-argument=demo://open',
    'google-play-app: app-id=demo.pkg, app-argument=demo://open',
  ]);
  expect(button()).toBeNull();
  vi.advanceTimersByTime(500);
  // The banner has been built by now, so the new title does not reach it, while the tags still
  // take the new id.
  update({ title: 'Other', itunesAppId: '5' });
  vi.advanceTimersByTime(100);
  expect(document.querySelector('.app-banner-title')!.textContent).toBe('Demo');
  expect((nodeOf('banner') as HTMLMetaElement).content).toContain('app-id=5,');
  server.send({ id: 'closeView', cnt: { id: 'view' } });
  expect([button(), document.head.querySelector('meta')]).toEqual([null, null]);
});

test('it shows when it may', () => {
  open(chrome, { visible: false });
  // Longer than the 600 ms a visible banner needs, so it is the property that holds it back.
  vi.advanceTimersByTime(1000);
  expect(button()).toBeNull();
  update({ visible: true });
  expect(button()!.href).toBe('https://play.google.com/store/apps/details?id=demo.pkg');
});

// With a link, days that are not given become -1; without one, the options stay as they are. Text
// that is no JSON counts as no options.
test.each<[string, BannerOptions | string | undefined, object]>([
  ['demo://open', undefined, { daysHidden: -1, daysReminder: -1 }],
  ['demo://open', '{"daysHidden":3}', { daysHidden: 3, daysReminder: -1 }],
  ['', { daysHidden: 3 }, { daysHidden: 3 }],
  ['', '{daysHidden', {}],
])('with the link "%s" and the options %j', (argument, options, expected) => {
  vi.spyOn(console, 'warn').mockReturnValue();
  open(chrome, { argument, options });
  // bannerOptions is private, hence the cast.
  const banner = elementOf('banner') as unknown as { bannerOptions(): BannerOptions };
  expect(banner.bannerOptions()).toEqual(expected);
});

test('a closed banner stays away for a while', () => {
  const seen = (): boolean => {
    open(chrome, {});
    vi.advanceTimersByTime(1000);
    return Boolean(button());
  };
  expect(seen()).toBe(true);
  document.querySelector<HTMLElement>('.app-banner-close')!.click();
  expect(seen()).toBe(false);
  // Sixteen days in milliseconds; the clock is moved without running timers.
  vi.setSystemTime(Date.now() + 16 * 86_400_000);
  expect(seen()).toBe(true);
});

const market = 'market://details?id=demo.pkg';

test.each<[string, string, object, unknown[]]>([
  ['Chrome', chrome, {}, ['intent://open/item#Intent;scheme=demo;package=demo.pkg;end']],
  ['Firefox', firefox, {}, ['demo://open/item', market]],
  ['a web view', webView, {}, ['frame demo://open/item', market]],
  [
    'an iPhone',
    iphone,
    { title: 'Demo' },
    ['demo://open/item', 'Open Demo on the App Store?', 'https://apps.apple.com/app/id123'],
  ],
])('in %s the button tries the app first', (_, userAgent, more, addresses) => {
  // Notes the frame instead of adding it, so nothing tries to load the app's address.
  vi.spyOn(document.body, 'append').mockImplementation((frame) => {
    visited.push(`frame ${(frame as HTMLIFrameElement).src}`);
  });
  open(userAgent, { argument: 'demo://open/item', ...more });
  vi.advanceTimersByTime(1000);
  expect(press()).toBe(false);
  // Passes the 500 ms of iOS and the 750 ms of Android. The document is not hidden, so the store
  // is tried wherever a second step exists.
  vi.advanceTimersByTime(1000);
  expect([visited, button()]).toEqual([addresses, null]);
  // Makes 3000 ms since the press, when the banner comes back.
  vi.advanceTimersByTime(2000);
  expect(button()).not.toBeNull();
});

test('without a link into the app, or with one that is a script, it leads to the store', () => {
  // The script address is not kept as the argument, so the button acts as a plain link to the
  // store.
  open(chrome, { argument: 'javascript:alert(1)' });
  vi.advanceTimersByTime(1000);
  expect([press(), visited]).toEqual([true, []]);
});
