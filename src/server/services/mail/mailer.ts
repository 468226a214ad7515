import { settled, wait, type Waiting } from '../../../shared/coroutine.ts';
import { after } from '../../../shared/timers.ts';
import { publish } from '../../core/namespace.ts';
import type { File } from '../../fs/file.ts';
import { hide } from '../hide.ts';
import { keep } from '../outbox.ts';
import { settings } from '../settings.ts';
import { attachment, contentOf, type LinkedContent } from './attachment.ts';
import { mailText, type Address, type MailRecord, type Personalization } from './record.ts';
import { sendMail, type MailAnswer } from './service.ts';

/** The pause behind a mail that was sent with the key for tests. */
const testPause = 10_000;

/**
 * One mail, built property by property and sent through the club's mail service. Until it is given a key of its own it is
 * in test mode: it goes out with the latest key that any mailer was given, or with the one for tests, and then nobody else
 * in test mode may send for a while.
 */
export class Mailer {
  declare static testKey: string | undefined;
  /** A test's pause is running. */
  static isWaiting = false;
  declare private static latestKey: string | undefined;

  readonly email: MailRecord;
  readonly _personalization: Personalization = {};
  isTest = true;
  declare private key: string | undefined;

  constructor(_app?: unknown) {
    hide(this, { key: undefined });
    this.email = { personalizations: [this._personalization] };
  }

  /** Sets the key of the mail service; without one nothing changes. */
  setKeys(apiKey: string | undefined): void {
    if (!apiKey) return;
    this.key = Mailer.latestKey = apiKey;
    if (apiKey !== Mailer.testKey) this.isTest = false;
  }

  // ---- The sender, and what the mail says ----

  get from(): string | null {
    return this.email.from?.email ?? null;
  }
  set from(email: string) {
    this.email.from = { ...this.email.from, email };
  }
  get fromName(): string | null {
    return this.email.from?.name ?? null;
  }
  set fromName(name: string) {
    this.email.from = { ...this.email.from, name };
  }
  get replyTo(): Address | undefined {
    return this.email.reply_to;
  }
  set replyTo(email: string) {
    this.email.reply_to = { email };
  }
  get subject(): string | undefined {
    return this.email.subject;
  }
  set subject(subject: string) {
    this.email.subject = subject;
  }
  get body(): string | null {
    return this.contentOf('text/plain');
  }
  set body(value: string) {
    this.email.content = [{ type: 'text/plain', value }];
  }
  get htmlBody(): string | null {
    return this.contentOf('text/html');
  }
  set htmlBody(value: string) {
    this.email.content = [{ type: 'text/html', value }];
  }
  private contentOf(type: string): string | null {
    const [first] = this.email.content ?? [];
    return first?.type === type ? first.value : null;
  }

  // ---- Headers and time ----

  get headers(): Record<string, string> | undefined {
    return this.email.headers;
  }
  set headers(headers: Record<string, string>) {
    this.email.headers = headers;
  }
  private setHeader(name: string, value: string | undefined): void {
    if (value) (this.email.headers ??= {})[name] = value;
    else delete this.email.headers?.[name];
  }

  /** Asks for a word when the mail has arrived, to the sender of this moment. */
  get deliveryReceipt(): boolean {
    return Boolean(this.headers?.['Return-Receipt-To']);
  }
  set deliveryReceipt(wanted: boolean) {
    this.askReceipt('Return-Receipt-To', wanted);
  }
  /** Asks for a word when the mail has been read. */
  get readReceipt(): boolean {
    return Boolean(this.headers?.['Disposition-Notification-To']);
  }
  set readReceipt(wanted: boolean) {
    this.askReceipt('Disposition-Notification-To', wanted);
  }
  private askReceipt(header: string, wanted: boolean): void {
    if (!wanted || this.from) this.setHeader(header, wanted ? this.from! : undefined);
  }

  get priority(): string | undefined {
    return this.headers?.['X-Priority'];
  }
  set priority(priority: string | number | false | null | undefined) {
    if (priority && !['number', 'string'].includes(typeof priority))
      throw new Error('Invalid value: it must be number or string');
    this.setHeader('X-Priority', priority ? String(priority) : undefined);
  }

  /** When the service shall send the mail, in seconds since 1970. */
  get date(): number | undefined {
    return this._personalization.send_at;
  }
  set date(time: { valueOf(): number }) {
    this._personalization.send_at = Math.round(time.valueOf() / 1000);
  }

  // ---- Recipients and attachments ----

  addTO(email: string, name?: string): void {
    (this._personalization.to ??= []).push({ email, ...(name && { name }) });
  }
  addCC(email: string, name?: string): void {
    (this._personalization.cc ??= []).push({ email, ...(name && { name }) });
  }
  addBCC(email: string, name?: string): void {
    (this._personalization.bcc ??= []).push({ email, ...(name && { name }) });
  }

  /** Attaches a file of the app, or what is found at an address. An inline one can be shown by the mail's text. */
  *addAttachment(source: File | LinkedContent, inline?: boolean, type?: string): Waiting<void> {
    const found = contentOf(source);
    const { bytes } = found instanceof Promise ? yield* settled(found) : found;
    (this.email.attachments ??= []).push(attachment(source, bytes, inline, type));
  }

  /** Sends the mail and gives the service's answer. Without any key the mail is kept as a file, whose path is given. */
  *send(): Waiting<MailAnswer | string> {
    if (this.isTest && Mailer.isWaiting)
      throw new Error('ERR: no sendgrid key was provided, waiting for 10 seconds.');
    const key = this.key ?? Mailer.latestKey ?? Mailer.testKey;
    if (!key) return yield* this.keep('the setting MAIL_KEY is missing');
    const answer = yield* settled(sendMail(this.email, key));
    if (!this.isTest) return answer;
    console.log('WARNING: no sendgrid key was provided, waiting for 10 seconds.');
    Mailer.isWaiting = true;
    yield* wait<void>((resume) => void after(testPause, () => resume()));
    Mailer.isWaiting = false;
    return answer;
  }
  /** Stores the mail as a file, and gives its place. */
  *keep(why: string): Waiting<string> {
    return yield* settled(keep('mail', why, '.eml', mailText(this.email)));
  }
}
hide(Mailer, { testKey: settings.mail.testKey, latestKey: undefined });
publish('Mailer', Mailer);
