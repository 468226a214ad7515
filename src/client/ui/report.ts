import type { UiEvent } from '../../shared/wire/ui-event.ts';
import type { Element } from '../runtime/element/element.ts';
import { Client } from '../runtime/namespace.ts';

/** An event of a widget, sent when the screen listens to it. */
export interface Listened {
  id: string;
  /** The screen has a handler for it. */
  listened: boolean | undefined;
  content?: unknown;
}

/** Tells the server what the user has changed on a widget, and after that the event, in one message. */
export function report(widget: Element, properties: string[], event?: Listened): void {
  const events: UiEvent[] = widget.sendProp(...properties);
  if (event?.listened) events.push(eventOf(widget, event.id, event.content));
  if (events.length) Client.mainFrame.sendEvents(events);
}

export const eventOf = (widget: Element, id: string, content?: unknown): UiEvent =>
  content === undefined ? { obj: widget.id, id } : { obj: widget.id, id, content };

/** Tells a value that is neither a field of the widget nor a property of its page node. */
export const changeOf = (widget: Element, name: string, value: unknown): UiEvent =>
  eventOf(widget, 'chgProp', { name, value, clid: Client.id });

/** Gives the server side what it has asked the widget for. */
export function answer(widget: Element, cbId: string, res?: unknown): void {
  Client.mainFrame.sendEvents([eventOf(widget, 'cb', { res, cbId })]);
}
