import { bridges, launcher, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';
import { isIPhone } from '../../web/phone/platform.ts';

/** The app's page in the phone's own settings. */

const ignore = (): void => {}; // nobody is told how it went

async function fetchEntry(key: string): Promise<unknown> {
  if (!phone.preferences) throw new Error('Plugin not available');
  return phone.preferences.fetch(key);
}

const commands = {
  show: () => void phone.preferences?.show().catch(ignore),
  fetch: ({ key }: { key: string }) => fetchEntry(key),
  store: ({ key, value }: { key: string; value: unknown }) =>
    void phone.preferences?.store(key, value).catch(ignore),
} satisfies Commands<'preferences'>;

/** On an iPhone the user may have chosen the older web view there. */
async function chooseWebView(): Promise<void> {
  let isChosen: unknown;
  try {
    isChosen = await fetchEntry('UIWebView');
  } catch (error) {
    return console.warn('Cannot get preferences:', error);
  }
  const isConfigured = launcher.config.UIWebView;
  launcher.UIWebView = isConfigured || Boolean(isChosen);
  const source = isConfigured ? 'config' : 'preferences';
  console.warn(launcher.UIWebView ? `Using UIWebView (${source})` : 'Using WKWebView');
}

bridges['Preferences'] = {
  commands,
  start() {
    if (isIPhone()) void chooseWebView(); // the launcher does not wait for it
  },
};
