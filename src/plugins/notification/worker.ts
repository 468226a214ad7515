import {
  prepareNotification,
  type ClickResult,
  type NotificationData,
  type NotificationSpec,
  type NotificationTarget,
  type WebRequest,
  type WorkerEventMessage,
} from './prepare.ts';

/** The browser's service worker for notifications. It works also when no page of the app is open. */

interface ShownNotification {
  readonly title: string;
  readonly body: string;
  readonly tag: string;
  readonly data: NotificationData | null;
  close(): void;
}
interface WorkerEvent {
  waitUntil(work: Promise<unknown>): void;
}
interface NotificationEvent extends WorkerEvent {
  readonly notification: ShownNotification;
  /** The name of the pressed button. */
  readonly action?: string;
}
interface PushEvent extends WorkerEvent {
  readonly data: { json(): NotificationSpec } | null;
}
const worker = globalThis as unknown as {
  registration: { showNotification(title: string, options?: object): Promise<void> };
  clients: {
    matchAll(options: object): Promise<{ postMessage(message: WorkerEventMessage): void }[]>;
    openWindow?(url: string): Promise<unknown>;
  };
  skipWaiting(): Promise<void>;
  addEventListener<E>(type: string, listener: (event: E) => void): void;
};

/** Tells the app's pages of it, and goes where it leads. */
async function doAction(event: NotificationEvent, action: 'clicked' | 'closed'): Promise<void> {
  const { title, body: message, tag: id, data } = event.notification;
  const result: ClickResult = {
    title,
    message,
    payload: data?.payload ?? null,
    action: event.action || action,
    id,
  };
  // Only the page that has made the notification knows its id.
  const pages = await worker.clients.matchAll({ type: 'window', includeUncontrolled: true });
  for (const page of pages) page.postMessage({ result, eventName: 'Click', reqId: data?.reqId });

  if (result.action === 'closed') return;
  const own = event.action && data && Object.hasOwn(data, event.action) ? data[event.action] : undefined;
  const { openUrl, webRequestUrl, webRequestOpt } = (own ?? data?.default ?? {}) as NotificationTarget;
  await Promise.all([
    openUrl && worker.clients.openWindow?.(openUrl),
    webRequestUrl && sendRequest(webRequestUrl, webRequestOpt),
  ]);
}

async function sendRequest(
  url: string,
  { method = 'GET', headers, body, showResponse }: WebRequest = {},
): Promise<void> {
  const isPost = method.toLowerCase() === 'post';
  const request = new Request(url, { method, body: body ?? null, headers: headers ?? {} });
  if (isPost && !new Headers(headers).has('Content-Type'))
    request.headers.set('Content-Type', 'application/json');
  const response = await fetch(request);
  const answer: unknown = await response.json();
  const { successMessage, errorMessage } = showResponse ?? {};
  if (!successMessage || !errorMessage) return;
  const title = response.status === 200 ? successMessage : errorMessage;
  await worker.registration.showNotification(title, { body: answer ? JSON.stringify(answer) : '' });
}

const report = (error: unknown): void => console.warn('A notification leads nowhere:', error);

worker.addEventListener('install', () => void worker.skipWaiting());
worker.addEventListener('push', (event: PushEvent) => {
  if (Notification.permission !== 'granted') return;
  const { title, options } = prepareNotification(event.data?.json() ?? {});
  event.waitUntil(worker.registration.showNotification(title, options));
});
worker.addEventListener('notificationclick', (event: NotificationEvent) => {
  event.waitUntil(doAction(event, 'clicked').catch(report));
  event.notification.close();
});
worker.addEventListener('notificationclose', (event: NotificationEvent) =>
  event.waitUntil(doAction(event, 'closed').catch(report)),
);
