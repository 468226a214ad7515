import { isRecord } from '../record.ts';

/**
 * What a client tells the server side. Events travel in arrays and are handled in their order: over the socket as
 * "appmsg" {appid, sid, events}, in a page with both sides as a call. "onStart" and "onTerminate" count only as the
 * first event of an array.
 */
export interface UiEvent {
  /** The element, view or device plugin; absent for an event of the session. */
  obj?: string;
  /** The operation that the server side runs. */
  id: string;
  content?: unknown;
  /** The server sends the event on to every client of the session. */
  bc?: boolean;
  /** With a click: the address that the browser has opened with it. */
  opened?: string;
  /** false: a refusal leaves no warning in the trace. */
  warn?: boolean;
  source?: string;
  /** With "onStart" offline and on iOS: the cookies that the shell keeps. */
  cookies?: Record<string, unknown>;
  /** With "onStart" of a server session, from its starter alone: the session's name. */
  name?: string;
}

/** A client's report that the user changed a property; the echo carries `clid`, so the reporter drops it. */
export interface PropertyChange {
  name: string;
  value?: unknown;
  clid?: string;
}

/** The answer of a popup, confirm, prompt or opened window. */
export interface PopupAnswer {
  res?: unknown;
  cbId?: string;
}

/** Reads an array of events from outside, or says what is wrong with it. */
export function readEvents(value: unknown): UiEvent[] {
  if (!Array.isArray(value)) throw new Error('Expected an array of events');
  for (const event of value as unknown[]) {
    if (!isRecord(event) || typeof event['id'] !== 'string') throw new Error('An event needs an id');
    const { obj } = event;
    if (obj !== undefined && obj !== null && typeof obj !== 'string') {
      throw new Error(`The target of event ${event['id']} is no text`);
    }
  }
  return value as UiEvent[];
}
