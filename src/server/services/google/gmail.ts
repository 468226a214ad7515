/*
 * Gives an app the operations on a mailbox: labels, drafts, messages and threads. A table maps
 * each operation's name to a function that does the work, and the class gets its operations from
 * the table's keys, so the table has to be filled before defineOperations runs. Work that yields a
 * message loads the service's record into a GmailMessage; the rest hands back the answer as it
 * came, or null. Requests go through ask, which takes the OAuth client anew for each one.
 */
import { publish } from '../../core/namespace.ts';
import { hide } from '../hide.ts';
import { defineOperations, start, type Maybe, type Operation } from '../operations.ts';
import {
  mailbox,
  messageCalls,
  plainCalls,
  silentCalls,
  type Mailbox,
  type MailRequest,
} from './gmail-calls.ts';
import { GmailMessage, type MessageOptions, type MessageRecord } from './message.ts';
import { Account, type AccountOptions, type AccountWith, type Token } from './oauth.ts';

type Options = Maybe<Record<string, unknown>>;

interface Operations {
  createLabel: Operation<[name: string, ...Options], any>;
  deleteLabel: Operation<[labelId: string], null>;
  getLabel: Operation<[labelId: string], any>;
  updateLabel: Operation<[labelId: string, ...Options], any>;
  listLabels: Operation<[], any>;
  createDraft: Operation<[message: GmailMessage], GmailMessage>;
  getDraft: Operation<[draftId: string], GmailMessage>;
  listDrafts: Operation<Options, any>;
  updateDraft: Operation<[message: GmailMessage], GmailMessage>;
  getMessage: Operation<[id: string, ...Options], GmailMessage>;
  listMessages: Operation<Options, any>;
  getThread: Operation<[threadId: string, ...Options], any>;
  listThreads: Operation<Options, any>;
  trashThread: Operation<[threadId: string, ...Maybe<boolean>], null>;
  untrashThread: Operation<[threadId: string], null>;
  updateThread: Operation<[threadId: string, ...Options], null>;
}

type Work = (client: Gmail, ...args: any[]) => Promise<unknown>;

/**
 * Wraps the callback form of load in a promise, so a failed load rejects here too. With into, the
 * caller's own message is filled and returned, which is how a created draft gets its draftId.
 */
async function loaded(client: Gmail, request: MailRequest, into?: GmailMessage): Promise<GmailMessage> {
  const record = (await client.ask(request)) as MessageRecord;
  const message = into ?? client.gmailNewMessage();
  await new Promise<void>((done, fail) =>
    message.load(record, (_, error) => (error ? fail(error as Error) : done())),
  );
  return message;
}

const work: Record<string, Work> = {
  createDraft: async (client, message: GmailMessage) => {
    // The result isn't used: called here, an error it throws comes before attachments are fetched
    // and the body is built.
    client.client();
    return loaded(client, messageCalls.createDraft(await message.wholeBody()), message);
  },
  getDraft: (client, id: string) => loaded(client, messageCalls.getDraft(id)),
  updateDraft: async (client, message: GmailMessage) => {
    client.client();
    return loaded(client, messageCalls.updateDraft(message.draftId, await message.wholeBody()), message);
  },
  getMessage: (client, id: string, options) => loaded(client, messageCalls.getMessage(id, options)),
};
for (const [name, request] of Object.entries(plainCalls))
  work[name] = async (client, ...args) =>
    client.ask((request as (...all: unknown[]) => MailRequest)(...args));
// The service's answer is dropped, so callers get null as Operations declares.
for (const [name, request] of Object.entries(silentCalls))
  work[name] = async (client, ...args) => {
    await client.ask((request as (...all: unknown[]) => MailRequest)(...args));
    return null;
  };

/** The mailbox of somebody who has let the app in. */
export class Gmail extends (Account as AccountWith<Operations>) {
  declare readonly gmailObj: Mailbox;

  constructor(app: { readonly id: string }, options?: AccountOptions) {
    super(app, { cmd: 'gmail', scopes: ['https://mail.google.com/'] }, options);
    hide(this, { gmailObj: mailbox });
  }

  get token(): Token | undefined {
    return this._token;
  }
  /** Requests use the new token from now on. */
  set token(token: Token) {
    // Setting the token alone wouldn't reach the requests, which go through oauth2Client. Messages
    // made earlier keep the client they were made with.
    this._token = token;
    this.oauth2Client = this.makeClient(this.redirectURL);
    this.oauth2Client.credentials = token;
  }

  gmailNewMessage(options?: MessageOptions | null): GmailMessage {
    return new GmailMessage(this, options);
  }

  async ask(request: MailRequest): Promise<unknown> {
    return this.gmailObj.ask(this.client(), request);
  }
}
defineOperations(Gmail, Object.keys(work), (self, name, args, done) =>
  start(self, () => work[name]!(self, ...args), done),
);
publish('Gmail', Gmail);
