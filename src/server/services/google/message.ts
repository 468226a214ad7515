/*
 * Holds one mail or draft, and does the work of loading, writing, sending and moving it. The
 * operations come from the keys of the work table, and their functions take the message as first
 * argument and change its fields in place. Loading turns the service's record into fields and
 * leaves the contents of attachments with the service; wholeBody fetches them before buildBody
 * encodes the mail. Sending, inserting and updating a draft start from that text, and requests go
 * through ask with the OAuth client the message got when it was made.
 */
import fs from 'node:fs/promises';
import { generateUID24 } from '../../../shared/ids.ts';
import { publish } from '../../core/namespace.ts';
import type { File } from '../../fs/file.ts';
import { replaceFile } from '../../fs/node/replace-file.ts';
import { hide } from '../hide.ts';
import { contentOf, nameOf, type LinkedContent } from '../mail/attachment.ts';
import { start, withOperations, type Maybe, type Operation } from '../operations.ts';
import { needPlace } from '../places.ts';
import { messageCalls as calls, type Mailbox, type MailRequest } from './gmail-calls.ts';
import {
  bytesOf,
  readContent,
  readHeaders,
  withImage,
  type Header,
  type Part,
  type ReadAttachment,
} from './mime-read.ts';
import { mailText, type Recipient } from './mime-write.ts';
import type { OAuthClient } from './oauth.ts';

/**
 * One added by the app has data and no id; a loaded one has an id, by which wholeBody gets its
 * data later.
 */
export interface MessageAttachment extends Partial<ReadAttachment> {
  inline: boolean;
  fileName: string | undefined;
  /** Base64. A loaded one has none: the service keeps it until somebody asks. */
  data?: string;
}

export interface MessageOptions {
  draftId?: string;
  threadId?: string;
  labelIds?: string[];
  to?: Recipient[];
  cc?: Recipient[];
  bcc?: Recipient[];
  from?: string;
  fromName?: string;
  subject?: string;
  body?: string;
  htmlBody?: string;
  replyTo?: string[];
  rawEmail?: string;
}

/** The service's record of a message, or of a draft that holds one. */
export interface MessageRecord {
  id?: string;
  threadId?: string;
  labelIds?: string[];
  payload?: Part;
  /**
   * Present in a draft's record, where the outer id is the draft's: { id: 'd1', message: { id:
   * 'm1' } } gives draftId d1 and id m1.
   */
  message?: MessageRecord;
}

type Options = Maybe<Record<string, unknown>>;

interface Operations {
  addAttachment: Operation<[source: File | LinkedContent, ...Maybe<string>], null>;
  load: Operation<[record: MessageRecord], null>;
  getAttachment: Operation<[id: string, ...Maybe<File>], string | null>;
  send: Operation<[], null>;
  trash: Operation<Maybe<boolean>, null>;
  untrash: Operation<[], null>;
  insert: Operation<Options, null>;
  update: Operation<Options, null>;
}

/** The work behind the operations. */
const work = {
  async addAttachment(message: GmailMessage, source: File | LinkedContent, type?: string): Promise<null> {
    const found = contentOf(source);
    const add = ({ bytes, type: told }: Awaited<typeof found>): null => {
      // The caller's type wins over the one that came with the content. An empty string counts as
      // none.
      const mimeType = type || told || 'application/octet-stream';
      const data = bytes.toString('base64');
      message.attachments.push({ inline: false, fileName: nameOf(source), mimeType, data });
      return null;
    };
    // Content that is already here is added without waiting. Content that has to be read is added
    // when it arrives, so callers who care about the order wait for each addition.
    return found instanceof Promise ? add(await found) : add(found);
  },

  async load(message: GmailMessage, record: MessageRecord): Promise<null> {
    const { id, threadId, labelIds, payload } = record.message ?? record;
    // A record without an inner message sets draftId to undefined, so loading a plain message into
    // a former draft ends its being one.
    Object.assign(message, { draftId: record.message && record.id, id, threadId, labelIds: labelIds ?? [] });
    // An answer may carry ids and labels alone; the texts, recipients and attachments then stay as
    // they are.
    if (!payload) return null;
    const headers = payload.headers ?? [];
    // The attachments are replaced here by those of the record, so the search for images has to
    // come after. A text or subject the record lacks keeps its former value, while the lists of
    // recipients are replaced even by empty ones.
    Object.assign(message, { headers }, readHeaders(headers), readContent(payload));
    const images = message.attachments.filter(({ contentId }) =>
      message.htmlBody.includes(`src="cid:${contentId}"`),
    );
    // The images are fetched side by side. None overwrites another's change, because showImage
    // reads and sets htmlBody in one step after its wait.
    await Promise.all(images.map((image) => showImage(message, image)));
    return null;
  },

  async getAttachment(message: GmailMessage, id: string, file?: File): Promise<string | null> {
    // Comes before the request, so a file that is refused costs no fetch.
    const place = file && needPlace(file, 'write');
    const { data } = (await message.ask(calls.getAttachment(message.id, id))) as { data: string };
    // Without a file the caller gets the service's own base64url text, not decoded.
    if (!place) return data;
    await replaceFile(place, (beside) => fs.writeFile(beside, bytesOf(data)));
    return null;
  },

  async send(message: GmailMessage): Promise<null> {
    const raw = await message.wholeBody();
    await message.ask(message.draftId ? calls.sendDraft(message.draftId, raw) : calls.send(raw));
    // Reached when the sending has succeeded; after a failure the message is still a draft and can
    // be sent again.
    message.draftId = undefined;
    return null;
  },

  async trash(message: GmailMessage, permanently?: boolean): Promise<null> {
    const { id, draftId } = message;
    // A draft is deleted whether or not permanently is set; the flag chooses between deletion and
    // trash for other messages.
    if (draftId) await message.ask(calls.deleteDraft(draftId));
    else await message.ask(permanently ? calls.deleteMessage(id) : calls.trash(id));
    // After a plain trash the id stays, since untrash needs it.
    if (permanently) message.draftId = message.id = undefined;
    return null;
  },

  async untrash(message: GmailMessage): Promise<null> {
    await message.ask(calls.untrash(message.id));
    return null;
  },

  async insert(message: GmailMessage, options?: Record<string, unknown>): Promise<null> {
    const { threadId, labelIds } = message;
    const raw = await message.wholeBody();
    await message.ask(calls.insert({ raw, threadId, labelIds }, options));
    return null;
  },

  async update(message: GmailMessage, options?: Record<string, unknown>): Promise<null> {
    const { id, draftId } = message;
    // A draft is written anew from the fields, and options play no part. Any other message gets
    // just the changes in options, so edits to its text or subject aren't sent. The answer is then
    // loaded into the same message.
    const request = draftId
      ? calls.updateDraft(draftId, await message.wholeBody())
      : calls.modify(id, options);
    return work.load(message, (await message.ask(request)) as MessageRecord);
  },
} satisfies Record<keyof Operations, (message: GmailMessage, ...args: never[]) => Promise<unknown>>;

/** An image that doesn't come keeps its name in the text. */
async function showImage(message: GmailMessage, { id, contentId }: MessageAttachment): Promise<void> {
  // A failure turns into undefined here; otherwise one missing image would make the whole load
  // fail.
  const data = await work.getAttachment(message, id!).catch(() => undefined);
  if (data) message.htmlBody = withImage(message.htmlBody, contentId!, data);
}

const Operated = withOperations<Operations, GmailMessage>(Object.keys(work), (self, name, args, done) => {
  const run = work[name as keyof Operations] as (...all: unknown[]) => Promise<unknown>;
  return start(self, () => run(self, ...args), done);
});

/** One mail or draft of a mailbox: written by the app, or loaded from there. */
export class GmailMessage extends Operated {
  declare readonly app: { readonly id: string };
  declare readonly gmailObj: Mailbox;
  /** As its client had it when the message was made. */
  declare readonly auth: OAuthClient | undefined;
  declare id: string | undefined;
  declare draftId: string | undefined;
  declare threadId: string | undefined;
  declare labelIds: string[];
  declare to: Recipient[];
  declare cc: Recipient[];
  declare bcc: Recipient[];
  declare from: string;
  declare fromName: string;
  declare subject: string;
  declare body: string;
  /** Is sent in place of the plain text when there is one. */
  declare htmlBody: string;
  declare replyTo: string[];
  declare attachments: MessageAttachment[];
  declare rawEmail: string | undefined;
  declare headers?: Header[];
  declare date?: Date;

  constructor(client: MailClient, options?: MessageOptions | null) {
    super();
    const { app, gmailObj, oauth2Client: auth } = client;
    hide(this, { app, gmailObj, auth });
    // Defaults stand in for undefined but not for null. A list that is passed in is kept as it is,
    // not copied, so addTo also adds to the caller's array.
    const { draftId, threadId, rawEmail, labelIds = [], to = [], cc = [], bcc = [] } = options ?? {};
    const { from = '', fromName = '', subject = '', body = '', htmlBody = '', replyTo = [] } = options ?? {};
    Object.assign(this, { id: undefined, draftId, threadId, labelIds, to, cc, bcc, from, fromName, subject });
    Object.assign(this, { body, htmlBody, replyTo, attachments: [], rawEmail });
  }

  addTo(name: string, address: string): void {
    // Makes the list if it was set to null or undefined.
    (this.to ??= []).push({ name, address });
  }
  addCc(name: string, address: string): void {
    (this.cc ??= []).push({ name, address });
  }
  addBcc(name: string, address: string): void {
    (this.bcc ??= []).push({ name, address });
  }

  /** Writes the mail as the service takes it. The contents of its attachments have to be here. */
  buildBody(): string {
    const attachments = this.attachments.map(({ fileName = '', mimeType, data }) => {
      if (data === undefined) throw new Error(`The content of the attachment ${fileName} was not loaded`);
      return { fileName, mimeType, data };
    });
    // The generated id and the current time go into the text, so building twice gives two
    // different mails.
    const text = mailText({ ...this.written(), attachments }, generateUID24(), new Date());
    // Swaps the two characters that differ in base64url and keeps the padding: +/8= becomes -_8=.
    // A rawEmail given in the options is overwritten.
    this.rawEmail = Buffer.from(text).toString('base64').replaceAll('+', '-').replaceAll('/', '_');
    return this.rawEmail;
  }
  private written(): Omit<Parameters<typeof mailText>[0], 'attachments'> {
    const { from, fromName, to, cc, bcc, replyTo, subject, body, htmlBody } = this;
    return { from, fromName, to, cc, bcc, replyTo, subject, body, htmlBody };
  }

  /** The same for a message that was loaded: its attachments are fetched before. */
  async wholeBody(): Promise<string> {
    for (const attachment of this.attachments) {
      // Empty data counts as loaded. An attachment with neither data nor id is passed over here,
      // and buildBody then throws for it.
      if (attachment.data !== undefined || !attachment.id) continue;
      const data = (await work.getAttachment(this, attachment.id)) as string;
      // Turned from base64url into standard base64, the form addAttachment stores, and kept, so
      // another build doesn't fetch it again.
      attachment.data = bytesOf(data).toString('base64');
    }
    return this.buildBody();
  }

  ask(request: MailRequest): Promise<unknown> {
    return this.gmailObj.ask(this.auth, request);
  }
}
publish('GmailMessage', GmailMessage);

/** What a message needs of its mailbox's client. */
interface MailClient {
  readonly app: { readonly id: string };
  readonly gmailObj: Mailbox;
  readonly oauth2Client: OAuthClient | undefined;
}
