import { createRequire } from 'node:module';
import type { Resumer, Waiting } from '../../shared/coroutine.ts';
import { failureText } from '../../shared/failure-text.ts';
import { generateUID24 } from '../../shared/ids.ts';
import { invoke } from '../../shared/waiting-methods.ts';
import type { PropertyChange } from '../../shared/wire/ui-event.ts';
import { markKind } from '../core/kind.ts';
import { publish } from '../core/namespace.ts';
import { log } from '../core/process/log.ts';
import { later, raiseLater } from '../core/process/turns.ts';
import type { Session } from '../core/session/session.ts';
import type { PlainDefinition } from '../core/ui/definition.ts';
import { defineChildKind } from '../core/ui/element/build.ts';
import type { Child, RemElem } from '../core/ui/rem-elem.ts';
import type { View } from '../core/ui/view.ts';
import type { PubsubElement } from '../pubsub-element.ts';
import { hide } from './hide.ts';
import { start } from './operations.ts';

/** What this file uses of a Redis connection. Commands wait until it is there, also after a loss. */
interface Connection {
  readonly isReady: boolean;
  on(event: 'error' | 'ready', handler: (error?: unknown) => void): void;
  connect(): Promise<unknown>;
  subscribe(channel: string, handler: (text: string) => void): Promise<unknown>;
  unsubscribe(channel: string): Promise<unknown>;
  publish(channel: string, text: string): Promise<unknown>;
  close(): Promise<unknown>;
  destroy(): void;
}

/** How long a caller waits for a server that is down; the message itself goes on waiting. */
const patience = 10_000;
/** So many messages wait for the server. */
const mostWaiting = 10_000;

/**
 * Exchanges messages with all who have the same topic on the same Redis server, in any process. It stands among a screen's
 * elements and ends with them.
 */
export class Pubsub implements PubsubElement {
  declare readonly app: Session;
  declare readonly id: string;
  declare readonly pid?: string | undefined;
  /** Marks the messages that come from here. */
  declare readonly pubID: string;
  declare name: string;
  declare view: View;
  declare parent: RemElem | View;
  declare listenerON: boolean;
  declare subscriber?: Connection | undefined;
  declare publisher?: Connection | undefined;
  declare private values: { host: string; port: number; password?: string; topic?: string };
  declare private ready?: Promise<unknown>;
  declare private closed: boolean;
  declare private hasFailed: boolean;
  declare private failure: unknown;

  constructor(view: View, definition: PlainDefinition) {
    const { app } = view;
    const { name = '', id: pid } = definition;
    Object.assign(this, { app, view, parent: view, name, pid, id: app.generateCounter() });
    Object.assign(this, { pubID: generateUID24(), listenerON: false });
    this.closed = this.hasFailed = false;
    hide(this, { values: { host: '127.0.0.1', port: 6379 } });
    for (const property of ['topic', 'port', 'host', 'password'])
      this.chgProp({ name: property, value: definition[property] });
    app.eleMap[this.id] = this as never;
  }

  /** The screen's code: another one's message, and by which `pubID` it came. */
  onMessage(_id: string, _message: any): Waiting<void> | void {}

  // ---- Properties; one without a value keeps what it had ----

  get host(): string {
    return this.values.host;
  }
  set host(host: string) {
    this.values.host = host || this.values.host;
  }
  get port(): number {
    return this.values.port;
  }
  set port(port: number) {
    this.values.port = port || this.values.port;
  }
  get password(): string | undefined {
    return this.values.password;
  }
  set password(password: string | undefined) {
    if (password) this.values.password = password;
  }
  get topic(): string | undefined {
    return this.values.topic;
  }
  /** A connected element goes over to the new topic. */
  set topic(topic: string | undefined) {
    const before = this.topic;
    if (before) this.subscriber?.unsubscribe(before).catch((error) => this.report(error));
    if (topic) this.values.topic = topic;
    this.subscribe();
  }
  /** A change at design time. */
  chgProp({ name, value }: Pick<PropertyChange, 'name' | 'value'>): void {
    if (name === 'topic') this.topic = value as string;
    else if (name === 'port') this.port = Number(value);
    else if (name === 'host') this.host = value as string;
    else if (name === 'password') this.password = value as string;
    else if (name === 'name') this.name = String(value);
  }

  // ---- Messages ----

  /**
   * Joins the topic; without one, or once closed, it does nothing and gives false. A server that is down is waited for, and
   * so do messages. The callback hears when both ways are open, or what stands against it.
   */
  connect(done?: Resumer<void>): boolean {
    if (!this.topic || this.closed) return this.refuse(done);
    if (!this.subscriber) {
      const both = [this.open(), this.open()] as const;
      [this.subscriber, this.publisher] = both;
      this.ready = Promise.all(both.map((connection) => connection.connect()));
      this.ready.catch((error) => this.report(error));
      this.subscribe();
      this.listener();
    }
    if (done) start(this, () => this.inTime(this.ready!), done);
    return true;
  }

  /** Sends a message to all others on the topic; without a topic, or before `connect`, it gives false. */
  sendMessage(message: unknown, done?: Resumer<void>): boolean {
    const { topic, publisher } = this;
    if (!topic || !publisher) return this.refuse(done);
    const sent = publisher.publish(topic, JSON.stringify({ id: this.pubID, content: message }));
    if (done) start(this, () => this.inTime(sent), done);
    else sent.catch((error) => this.report(error));
    return true;
  }

  private refuse(done: Resumer<void> | undefined): false {
    const reason = this.topic ? 'connect comes before sendMessage' : 'The topic is missing';
    done?.(null, new Error(this.closed ? 'The element is closed' : reason));
    return false;
  }

  /** From now on messages reach `onMessage`. */
  listener(): void {
    this.listenerON = true;
  }

  private subscribe(): void {
    if (this.topic)
      this.subscriber
        ?.subscribe(this.topic, (text) => this.receive(text))
        .catch((error) => this.report(error));
  }

  private receive(text: string): void {
    if (!this.listenerON) return;
    let message: { id: string; content: unknown };
    try {
      message = JSON.parse(text) as typeof message;
    } catch {
      return log('WARN', `A message on the topic ${this.topic} is no JSON`, this.name, { sid: this.app.id });
    }
    if (message?.id === this.pubID) return;
    later(this.app, () =>
      invoke(this, 'onMessage', [message?.id, message?.content], (_, error) => {
        if (error) raiseLater(this.app, error);
      }),
    );
  }

  // ---- The server ----

  private open(): Connection {
    const redis = createRequire(import.meta.url)('@redis/client') as {
      createClient(options: object): Connection;
    };
    const { host, port, password } = this;
    const socket = { host, port, connectTimeout: patience };
    const connection = redis.createClient({ socket, password, commandsQueueMaxLength: mostWaiting });
    connection.on('error', (error) => this.report(error)); // unheard, it would end the process
    connection.on('ready', () => (this.hasFailed = false));
    return connection;
  }

  /** The first failure of a row only: while a server is down there is one a second. */
  private report(error: unknown): void {
    if (this.closed) return;
    this.failure = error;
    if (this.hasFailed) return;
    this.hasFailed = true;
    log('WARN', `${this.complaint()}; it is tried again`, this.name, { sid: this.app.id });
  }
  private complaint(): string {
    return `The Redis server ${this.host}:${this.port} does not answer: ${failureText(this.failure ?? 'no time')}`;
  }

  private async inTime(work: Promise<unknown>): Promise<void> {
    let timer: NodeJS.Timeout | undefined;
    const late = new Promise((_, reject) => {
      timer = setTimeout(() => reject(new Error(this.complaint())), patience);
    });
    await Promise.race([work, late]).finally(() => clearTimeout(timer));
  }

  // ---- As one of the screen's elements ----

  setParent(view: View, parent: RemElem | View): void {
    this.view = view;
    this.parent = parent;
  }
  clone(_map: unknown, view: View): Pubsub {
    const { name, pid: id, host, port, password, topic } = this;
    const copy = new Pubsub(view, { name, host, port, password, topic, ...(id === undefined ? {} : { id }) });
    const { onMessage } = Object.getOwnPropertyDescriptors(this); // the handler of the screen, if it has one
    return onMessage ? Object.defineProperty(copy, 'onMessage', onMessage) : copy;
  }
  close(): void {
    this.closed = true;
    for (const connection of [this.subscriber, this.publisher]) {
      // What was sent just now still goes out.
      if (connection?.isReady) connection.close().catch(() => connection.destroy());
      else connection?.destroy();
    }
    this.subscriber = this.publisher = undefined;
    delete this.app.eleMap[this.id];
  }
  getElementsByPid(pid: string, list: object[]): void {
    if (this.pid === pid) list.push(this);
  }
}
markKind(Pubsub, 'pubsub');
publish('Pubsub', Pubsub);
defineChildKind('Pubsub', (view, definition, parent) => {
  const element = new Pubsub(view, definition);
  element.parent = parent;
  return element as unknown as Child;
});
