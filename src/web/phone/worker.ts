/**
 * Lets a browser run the launcher as a phone does: its own files are there without a network, all of them from its first
 * start, and pages load files of the launcher's file system. `scripts/phone.mjs` puts `shipped` before this script.
 */

interface ExtendableEvent extends Event {
  waitUntil(work: Promise<unknown>): void;
}
interface FetchEvent extends ExtendableEvent {
  readonly request: Request;
  respondWith(response: Promise<Response>): void;
}
interface Client {
  readonly frameType: string;
  postMessage(message: unknown, transfer: Transferable[]): void;
}
const worker = globalThis as unknown as {
  shipped: { version: string; files: string[]; pageStart: string };
  clients: { claim(): Promise<void>; matchAll(options: object): Promise<Client[]> };
  skipWaiting(): Promise<void>;
  addEventListener(type: string, listener: (event: never) => void): void;
};
const { version, files, pageStart } = worker.shipped;
const cacheName = `launcher-${version}`;

async function keepFiles(): Promise<void> {
  const cache = await caches.open(cacheName);
  await cache.addAll(files.map((file) => new Request(file, { cache: 'reload' })));
  await worker.skipWaiting();
}

async function takeOver(): Promise<void> {
  for (const name of await caches.keys()) if (name !== cacheName) await caches.delete(name);
  await worker.clients.claim();
}

const types: Record<string, string> = {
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

const missing = (): Response => new Response('', { status: 404 });

async function readServed(path: string): Promise<Response> {
  const pages = await worker.clients.matchAll({ type: 'window', includeUncontrolled: true });
  const launcher = pages.find(({ frameType }) => frameType === 'top-level');
  if (!launcher) return missing();
  const { port1, port2 } = new MessageChannel();
  const content = await new Promise<Blob | undefined>((resolve) => {
    port1.onmessage = ({ data }) => resolve(data as Blob | undefined);
    launcher.postMessage({ read: path }, [port2]);
  });
  if (!content) return missing();
  const ending = path.slice(path.lastIndexOf('.') + 1).toLowerCase();
  const body = ending === 'html' ? new Blob([pageStart, content]) : content;
  return new Response(body, { headers: { 'Content-Type': types[ending] ?? 'application/octet-stream' } });
}

async function answer(request: Request, { pathname }: URL): Promise<Response> {
  const [, served] = /^\/local-filesystem\/(.+)$/.exec(decodeURIComponent(pathname)) ?? [];
  if (served) return readServed(served);
  const cache = await caches.open(cacheName);
  return (await cache.match(request, { ignoreSearch: true })) ?? fetch(request);
}

worker.addEventListener('install', (event: ExtendableEvent) => event.waitUntil(keepFiles()));
worker.addEventListener('activate', (event: ExtendableEvent) => event.waitUntil(takeOver()));
worker.addEventListener('fetch', (event: FetchEvent) => {
  const url = new URL(event.request.url);
  if (url.origin === location.origin && event.request.method === 'GET') {
    event.respondWith(answer(event.request, url));
  }
});
