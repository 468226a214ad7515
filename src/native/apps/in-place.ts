import { phone } from '../../web/phone/host.ts';
import { loadInto, loadScript } from '../../web/load.ts';
import type { AppDef } from './app.ts';
import { startPage } from './install.ts';

/**
 * An app in the launcher's own page, where an iPhone's older web view shows it best: its start page is taken apart, and its
 * sheets and scripts are loaded here.
 */

/** What the app's client knows of the place that it comes from. */
interface Place {
  resourceHome: string;
  resourceOrigin: string;
  resourceQuery: string;
}
interface AppClient extends Partial<Place> {
  resourceName?: string;
  resourceHive?: string;
  appVersion?: string;
  Proxy?: { createProxy(): void; socket?: { disconnect?(): void } | undefined };
  socket?: { disconnect(): void } | undefined;
  mainFrame?: { onTerminate(): void };
  createApp(): void;
}
const page = globalThis as unknown as { Client?: AppClient; Proxy: { runApplication?: unknown } };

/** Apps ask whether they run on a server. Their start page gives these names no value, but its own script does not run here. */
const serverNames = ['App', 'require', 'module', 'process'];

/** Begins with the container, which holds the app's place in the meantime. */
export function containerOf(app: AppDef): HTMLElement {
  const container = document.createElement('div');
  container.id = 'app-ui';
  container.className = app.root ? 'app-ui root' : 'app-ui';
  return container;
}

export async function startInPlace(app: AppDef, container: HTMLElement, folder: string): Promise<void> {
  const { url, version, online } = app.record;
  // The address of the data folder; nothing for an app that came with the launcher.
  const hive = folder.replace(/apps\/[^/]+\/$/, '');
  const address = online ? url : `${folder}${startPage}?${version}`;
  for (const name of serverNames) if (!(name in globalThis)) Object.assign(globalThis, { [name]: undefined });
  if (online && !app.ide && !url.toLowerCase().includes('addsid')) {
    void phone.dialogs.alert('ERROR: addsid not specified in app url query string');
  }
  const [parsed, place] = await readPage(address);
  for (const sheet of parsed.querySelectorAll('link[type="text/css"][href]')) {
    void loadInto(
      Object.assign(document.createElement('link'), {
        rel: 'stylesheet',
        type: 'text/css',
        href: addressOf(sheet.getAttribute('href')!, place, version),
      }),
    );
  }
  let missing = 0;
  for (const script of parsed.querySelectorAll('script[src]')) {
    const src = addressOf(script.getAttribute('src')!, place, version);
    if (!(await loadScript(src))) missing++;
  }
  if (missing) console.error('Resource error:', missing);
  document.body.append(container);
  run(app, place, hive);
}

async function readPage(address: string): Promise<[Document, Place]> {
  const response = await fetch(address).catch(() => {
    throw new Error('Request error');
  });
  if (!response.url) void phone.dialogs.alert('ERROR: cannot get resource URL. Please update to iOS 9+');
  const final = new URL(response.url || address, document.baseURI);
  const place = {
    resourceOrigin: final.origin,
    resourceHome: new URL('.', final).href,
    resourceQuery: final.search.slice(1),
  };
  return [new DOMParser().parseFromString(await response.text(), 'text/html'), place];
}

function addressOf(address: string, { resourceHome }: Place, version: string): string {
  const whole = address.includes('http') ? address : resourceHome + address;
  return `${whole}?${version}`;
}

function run(app: AppDef, place: Place, hive: string): void {
  const client = page.Client;
  if (!client) throw new Error('The app has brought no client');
  Object.assign(client, place, {
    resourceName: app.name,
    resourceHive: hive,
    appVersion: app.record.version,
  });
  // Apps of an older framework bring a proxy of their own in the place of the browser's.
  if (!client.Proxy && page.Proxy.runApplication) client.Proxy = page.Proxy as AppClient['Proxy'] & object;
  if (client.Proxy) client.Proxy.createProxy();
  else client.createApp();
}

/** The app's server side hears that its client ends. */
export function tellEnd(): void {
  page.Client?.mainFrame?.onTerminate();
}

/** Ends the connections that an app has opened from the launcher's page. */
export function closeSockets(): void {
  const { Client } = page;
  if (!Client) return;
  Client.socket?.disconnect();
  Client.socket = undefined;
  Client.Proxy?.socket?.disconnect?.();
  if (Client.Proxy) Client.Proxy.socket = undefined;
}
