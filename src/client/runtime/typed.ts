import type { PropertyChange, UiEvent } from '../../shared/wire/ui-event.ts';
import { Client } from './namespace.ts';

/**
 * What the user has entered and the host has not acknowledged. The page keeps it, also while it starts anew, and brings it
 * along then: a line may swallow everything for a while before anybody notices. Presses are not kept, since one whose
 * acknowledgement got lost would run twice; nor are passwords, which would lie in the page's storage.
 */

const key = 'typed';
/** Characters. What the page brings along goes in one message, and one that is too large would end the next connection, too. */
const mostKept = 50_000;

/** A value with the error that goes before it. Where the user is, such as a tab or a place in a list, isn't typed. */
const typedProperties = new Set(['errorText', 'value', 'selectedText', 'checked']);

const isValue = ({ obj, id, content }: UiEvent): boolean =>
  id === 'chgProp' &&
  typedProperties.has((content as PropertyChange).name) &&
  !Client.eleMap[obj!]?.['isSecret'];

/** The values, each with the event on which screens act on it. That does no harm once more: they find the same value. */
function typedOf(events: readonly UiEvent[]): UiEvent[] {
  const fields = new Set(events.filter(isValue).map(({ obj }) => obj));
  const isTold = ({ obj, id }: UiEvent): boolean =>
    fields.has(obj) && (id === 'onInput' || id === 'onChange');
  return events.filter((event) => isValue(event) || isTold(event));
}

const nameOf = ({ obj, id, content }: UiEvent): string =>
  [obj, id, id === 'chgProp' && (content as PropertyChange).name].join();

/** As many of the latest as there is room for. */
function latestOf(events: readonly UiEvent[]): UiEvent[] {
  let room = mostKept;
  const fits = (event: UiEvent): boolean => {
    const { length } = JSON.stringify(event);
    if (length > room) return false;
    room -= length;
    return true;
  };
  return events.toReversed().filter(fits).toReversed();
}

export class Typed {
  private readonly sid: string;
  /** The latest of each kind and field. */
  private kept: UiEvent[];

  constructor(sid: string) {
    this.sid = sid;
    const stored = JSON.parse(sessionStorage.getItem(key) ?? '{}') as { sid?: string; kept?: UiEvent[] };
    this.kept = (stored.sid === sid && stored.kept) || []; // another session has other fields
  }

  get events(): readonly UiEvent[] {
    return this.kept;
  }

  keep(events: readonly UiEvent[]): void {
    const typed = typedOf(events);
    if (!typed.length) return;
    const latest = new Map(this.kept.map((event) => [nameOf(event), event]));
    for (const event of typed) {
      latest.delete(nameOf(event)); // it comes after the others now
      latest.set(nameOf(event), event);
    }
    this.store([...latest.values()]);
  }
  /** The host has got them. */
  forget(events: readonly UiEvent[]): void {
    const left = this.kept.filter((event) => !events.includes(event));
    if (left.length < this.kept.length) this.store(left);
  }

  private store(events: readonly UiEvent[]): void {
    const kept = (this.kept = latestOf(events));
    if (kept.length) sessionStorage.setItem(key, JSON.stringify({ sid: this.sid, kept }));
    else sessionStorage.removeItem(key);
  }
}

/** The field that somebody edits, until it has told what it holds. */
let edited: Element | null = null;

/** Fields tell what they hold when they are left. Whoever leaves the whole page may come back to one that was ended. */
export function watchTyping(signal: AbortSignal): void {
  const options = { capture: true, signal };
  document.addEventListener('input', ({ target }) => (edited = target as Element), options);
  document.addEventListener('change', () => (edited = null), options);
  document.addEventListener(
    'visibilitychange',
    () => {
      if (document.hidden) tellTyped();
    },
    options,
  );
}

/** Lets the field in which somebody types tell what it holds by now. */
export function tellTyped(): void {
  if (edited?.isConnected) edited.dispatchEvent(new Event('change', { bubbles: true }));
}
