import { senderOf } from '../../shared/wire/senders.ts';
import type { UiEvent } from '../../shared/wire/ui-event.ts';

/**
 * What a page may say. The app process trusts the host on these points, so whatever only the host or a phone's
 * own page may send is taken out here.
 */

/** Cookies of the phone's shell that a page on the network may pass on, and their fields. */
const shellCookie = '$device';
const shellFields = ['uuid', 'webview'];

/**
 * The events that go on to the app process. Before its start a client has nothing to say, and it starts once: a later
 * "onStart" would run the app's start again, for everybody in the session.
 */
export function fromBrowser(events: readonly UiEvent[], started: boolean, isDesign = false): UiEvent[] {
  const [first] = events;
  const starts = first !== undefined && isStart(first);
  if (!started && !starts) return [];
  const allowed = events.filter((event) => isOfPage(event, isDesign)).map(cleanEvent);
  return starts && !started ? [cleanStart(first), ...allowed] : allowed;
}

const isStart = ({ obj, id }: UiEvent): boolean => !obj && id === 'onStart';

/** Events without a line in the table are for the app process to judge. */
function isOfPage({ obj, id }: UiEvent, isDesign: boolean): boolean {
  const sender = senderOf(obj ? 'object' : 'session', id);
  return sender === undefined || sender === 'page' || (isDesign && designers.has(sender));
}

/** While an app is designed, its pages speak for those who run it: only this machine reaches them. */
const designers = new Set<unknown>(['owner', 'recorder']);

/** Cookies count with any first event, and the other clients would read a `cnt` that is sent on, unchecked. */
const cleanEvent = ({ obj, id, content, bc, warn, opened }: UiEvent): UiEvent => {
  return { obj, id, content, bc, warn, opened };
};

/** A name would make it a session without a screen. */
function cleanStart({ id, content, cookies }: UiEvent): UiEvent {
  const start: UiEvent = { id, content };
  if (typeof cookies === 'object' && cookies !== null) start.cookies = cleanCookies(cookies);
  return start;
}

function cleanCookies(cookies: Record<string, unknown>): Record<string, unknown> {
  const entries = Object.entries(cookies).filter(
    ([name, value]) => isPlainName(name) && typeof value === 'string',
  );
  const device = cookies[shellCookie];
  if (typeof device === 'object' && device !== null) {
    const known = Object.entries(device).filter(
      ([name, value]) => shellFields.includes(name) && typeof value === 'string',
    );
    entries.push([shellCookie, Object.fromEntries(known)]);
  }
  return Object.fromEntries(entries);
}

/** The cookies of a request, without those of the host and the names that have a meaning inside. */
export function readCookies(header: string | undefined): Record<string, string> {
  const cookies: Record<string, string> = {};
  for (const part of (header ?? '').split(';')) {
    const at = part.indexOf('=');
    const name = part.slice(0, at).trim();
    if (at > 0 && isPlainName(name) && name !== 'sid' && name !== 'cid')
      cookies[name] ??= part.slice(at + 1).trim();
  }
  return cookies;
}

const isPlainName = (name: string): boolean => !name.startsWith('$') && !(name in Object.prototype);
