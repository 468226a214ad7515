import { expect, test, vi } from 'vitest';
import { lendLauncher, PhoneApp } from '../../../test/setup/phone-app.ts';
import { emulations, type EmulatorRequest } from '../../shared/bridge/emulation.ts';
import { bridges, launcher } from '../../shared/bridge/phone.ts';
import { lend } from '../../web/phone/host.ts';
import './browser.ts';
import './phone.ts';

const club = new PhoneApp();
lendLauncher(club);

const entries = new Map<string, unknown>();
const settings = {
  fetch: async (key: string) => {
    if (!entries.has(key)) throw new Error('no such entry');
    return entries.get(key);
  },
  store: async (key: string, value: unknown) => void entries.set(key, value),
  show: () => Promise.reject(new Error('no settings page')),
};

test('an app reads and writes its entries', async () => {
  lend({ preferences: settings });
  club.tell('preferences', 'show');
  club.tell('preferences', 'store', { key: 'a', value: 1 });
  expect(await club.ask('preferences', 'fetch', { key: 'a' })).toEqual({ result: 1 });
  expect(await club.ask('preferences', 'fetch', { key: 'b' })).toEqual({ error: 'no such entry' });
  expect(club.sent).toHaveLength(2);
});

test.each([
  ['Android', false, true, false, undefined],
  ['iOS', false, undefined, false, 'Cannot get preferences:'],
  ['iOS', false, true, true, 'Using UIWebView (preferences)'],
  ['iOS', false, false, false, 'Using WKWebView'],
  ['iOS', true, false, true, 'Using UIWebView (config)'],
])(
  '%s, configured %s and chosen %s: the older web view is %s',
  async (platform, config, chosen, old, log) => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    lend({
      preferences: settings,
      device: { read: () => ({ uuid: '', model: '', platform, version: '' }), name: async () => '' },
    });
    launcher.UIWebView = false;
    Object.assign(launcher.config, { UIWebView: config });
    if (chosen === undefined) entries.delete('UIWebView');
    else entries.set('UIWebView', chosen);
    void bridges['Preferences']!.start!();
    await vi.waitFor(() => expect(warn.mock.calls[0]?.[0]).toBe(log));
    expect(launcher.UIWebView).toBe(old);
    warn.mockRestore();
  },
);

test('a browser keeps the entries as texts', () => {
  const answers: unknown[] = [];
  const preferences = new emulations['Preferences']!(undefined as never) as Record<
    string,
    (request: object) => void
  >;
  const ask = (method: string, params: object): void =>
    preferences[method]!({
      params,
      setResult: (result) => answers.push(result),
    } satisfies Partial<EmulatorRequest>);
  ask('fetch', { key: 'n' });
  ask('store', { key: 'n', value: 5 });
  ask('fetch', { key: 'n' });
  expect(answers).toEqual([null, '5']);
});
