import type { UiEvent } from '../../shared/wire/ui-event.ts';
import type { Place } from './places.ts';

/** A recorded test. The last one stays in the browser. */
export interface Recording {
  description: string;
  /** Those of the app's page when the recording began: whoever was logged in then is logged in at each replay. */
  cookies: Cookies;
  steps: Step[];
  /** What the app has asked and told in popups. Older recordings don't know it. */
  popups?: string[];
}

export type Cookies = Record<string, string>;

/** What happened in the app, or the values that were tagged, which come from the session itself. */
export type Step = { events: RecordedEvent[] } | { tags: Tag[] };

export interface RecordedEvent extends UiEvent {
  at?: Place | undefined;
}

export interface Tag {
  elId: string;
  elName?: string;
  elNotFound?: boolean;
  at?: Place | undefined;
}

const storage = 'recorded-test';

export const saveRecording = (recording: Recording): void =>
  localStorage.setItem(storage, JSON.stringify(recording));

export function loadRecording(): Recording | undefined {
  const text = localStorage.getItem(storage);
  return text ? (JSON.parse(text) as Recording) : undefined;
}

/** Somebody has pressed something. All else a client may also tell by itself. */
export const isPress = ({ content }: UiEvent): boolean =>
  (content as { clientX?: number } | undefined)?.clientX !== undefined;

// ---- Cookies ----

/** As the session sends it to the client. */
export interface CookieCommand {
  name: string;
  value: unknown;
  options?: { exdays?: number };
}

/** Those that the app's session reads; the host has two of its own, for this page alone. */
export function cookiesOf({ cookie }: Document): Cookies {
  const pairs = cookie.split('; ').map((text) => /^(.*?)=(.*)$/.exec(text)?.slice(1) ?? []);
  return Object.fromEntries(pairs.filter(([name]) => name && name !== 'sid' && name !== 'cid'));
}

export function keepCookie(cookies: Cookies, { name, value, options }: CookieCommand): void {
  if (options?.exdays !== undefined && options.exdays <= 0) delete cookies[name];
  else cookies[name] = String(value);
}

/** An app may renew a login each time when it starts: then the former one is soon worth nothing. */
export function renewCookie(cookies: Cookies, command: CookieCommand): void {
  if (command.name in cookies) keepCookie(cookies, command);
}
