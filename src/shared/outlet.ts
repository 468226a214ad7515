import { Share, Turns } from './shares.ts';
import { sessionOf, type FromApp, type PhoneText, type ToApp } from './wire/parent-message.ts';

type Message = FromApp | ToApp;

/** Characters that leave at a time of what a phone says or hears: a longer text goes in pieces. */
const piece = 65_536;

/** A session whose messages wait. */
class Sender extends Share {
  readonly sid: string | undefined;
  readonly messages: (PhoneText | string)[] = [];

  constructor(sid: string | undefined) {
    super(piece);
    this.sid = sid;
  }

  next(): PhoneText | string {
    const next = this.messages[0]!;
    if (typeof next === 'string' || next.text.length <= piece) return this.messages.shift()!;
    const { text } = next;
    this.messages[0] = { ...next, text: text.slice(piece) };
    return { ...next, text: text.slice(0, piece), goesOn: true };
  }
}

/**
 * The way to another process, on which one message leaves after the other. Nobody's short message stands behind all the long ones of
 * others: while the way is full, whoever has sent the least comes next. Within a session the order stays.
 */
export class Outlet {
  readonly #write: (message: Message | string, written: () => void) => boolean;
  readonly #senders = new Map<string | undefined, Sender>();
  readonly #turns = new Turns<Sender>();
  /** Messages that have not left altogether. */
  #leaving = 0;
  #isFull = false;

  /** `write` gives false when the way is full now, and calls back as soon as the message has left. */
  constructor(write: (message: Message | string, written: () => void) => boolean) {
    this.#write = write;
  }

  send(message: Message): void {
    const isText = message.type === 'phoneText';
    if (!this.#isFull && !(isText && message.text.length > piece)) return this.#leave(message);
    const sid = sessionOf(message);
    const sender = this.#senders.get(sid) ?? new Sender(sid);
    // What other messages tell of goes on changing.
    sender.messages.push(isText ? message : JSON.stringify(message));
    if (sender.messages.length === 1) this.#wait(sender);
    if (!this.#isFull) this.#goOn();
  }

  #wait(sender: Sender): void {
    const now = performance.now();
    const next = sender.messages[0]!;
    sender.add(typeof next === 'string' ? next.length : Math.min(next.text.length, piece), now);
    this.#senders.set(sender.sid, sender);
    this.#turns.add(sender, now);
  }

  #goOn(): void {
    for (let sender; !this.#isFull && (sender = this.#turns.next());) {
      this.#leave(sender.next());
      if (sender.messages.length) this.#wait(sender);
      else this.#senders.delete(sender.sid);
    }
  }

  #leave(message: Message | string): void {
    this.#isFull = !this.#write(message, this.#written);
    this.#leaving++; // not before: one that can't be written never leaves
  }

  readonly #written = (): void => {
    this.#leaving--;
    if (!this.#isFull || this.#leaving) return;
    this.#isFull = false;
    this.#goOn();
  };
}

/** Puts the pieces of long texts together again. */
export class Inlet<M extends Message> {
  readonly #begun = new Map<string, string>();

  /** Gives nothing while there is more to come. */
  receive(sent: M | string): M | undefined {
    const message = typeof sent === 'string' ? (JSON.parse(sent) as M) : sent;
    if (message.type !== 'phoneText') return message;
    const { sid, text, goesOn } = message;
    const all = (this.#begun.get(sid.sidsrv) ?? '') + text;
    if (goesOn) {
      this.#begun.set(sid.sidsrv, all);
      return undefined;
    }
    this.#begun.delete(sid.sidsrv);
    return { ...message, text: all };
  }
}
