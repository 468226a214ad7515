import { bridges, launcher, type Commands } from '../../shared/bridge/phone.ts';
import { phone } from '../../web/phone/host.ts';

/** The app's page in the phone's own settings. */

const ignore = (): void => {}; // nobody is told how it went

function preferences(): NonNullable<typeof phone.preferences> {
  if (!phone.preferences) throw new Error('Plugin not available');
  return phone.preferences;
}

const commands = {
  show: () => void preferences().show().catch(ignore),
  fetch: async ({ key }: { key: string }) => preferences().fetch(key),
  store: ({ key, value }: { key: string; value: unknown }) =>
    void preferences().store(key, value).catch(ignore),
} satisfies Commands<'preferences'>;

/** On an iPhone the user may have chosen the older web view there. */
async function chooseWebView(): Promise<void> {
  let isChosen: unknown;
  try {
    isChosen = await preferences().fetch('UIWebView');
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
    if (phone.device.read().platform === 'iOS') void chooseWebView(); // the launcher does not wait for it
  },
};
