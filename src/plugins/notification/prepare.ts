/** Notifications of browsers, which the page and its service worker make in the same way. */

/** What an app schedules, and what a push to a browser carries. */
export interface NotificationSpec extends Target {
  title?: string;
  body?: string;
  icon?: string;
  image?: string;
  /** Comes back with the click. */
  payload?: unknown;
  /** Buttons; each may lead somewhere else. */
  actions?: (Target & { action: string; title?: string; icon?: string })[];
  /** Whatever else browsers take, in place of what stands above. */
  webOptions?: object;
  /** Tells the page whose notification was clicked. */
  reqId?: string;
}

/** Where a click leads: to a page, and to a request whose answer may be shown. */
interface Target {
  openURL?: string;
  webRequestUrl?: string;
  webRequestOpt?: WebRequest;
}
export interface WebRequest {
  method?: string;
  headers?: Record<string, string>;
  body?: string;
  showResponse?: { successMessage?: string; errorMessage?: string };
}

/** A target as the notification keeps it. */
export interface NotificationTarget {
  openUrl?: string | undefined;
  webRequestUrl?: string | undefined;
  webRequestOpt?: WebRequest | undefined;
}

const targetOf = ({ openURL, webRequestUrl, webRequestOpt }: Target): NotificationTarget => ({
  openUrl: openURL,
  webRequestUrl,
  webRequestOpt,
});

export interface PreparedNotification {
  title: string;
  options: NotificationOptions & { data: NotificationData };
}
/** The targets of the buttons stand here by their names. */
export type NotificationData = Record<string, unknown> & {
  payload?: unknown;
  default?: NotificationTarget;
  reqId?: string;
};

export function prepareNotification(spec: NotificationSpec): PreparedNotification {
  const { title = '', body, icon, image, actions = [], payload, reqId, webOptions } = spec;
  const targets = actions.map((action) => [action.action, targetOf(action)]);
  const data = { payload, default: targetOf(spec), reqId, ...Object.fromEntries(targets) };
  return {
    title,
    options: { icon, image, body, actions, data, ...webOptions } as PreparedNotification['options'],
  };
}

/** What an app hears of a notification that was clicked or closed. */
export interface ClickResult {
  title: string;
  message: string;
  payload: unknown;
  /** "clicked", "closed", or the name of the pressed button. */
  action: string;
  id: string;
}
/** What the service worker tells the pages. */
export interface WorkerEventMessage {
  result: ClickResult;
  eventName: 'Click';
  reqId?: string | undefined;
}
