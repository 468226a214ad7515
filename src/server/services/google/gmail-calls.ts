/*
 * Describes requests to the mail service and sends them. The functions in the tables send nothing
 * themselves: they turn arguments into a method, a path, a query and a body. Which table a call
 * stands in tells what becomes of its answer. `mailbox.ask` takes such a description, completes
 * the path and sends it with the caller's OAuth client.
 */
import { pathTo } from '../rest.ts';
import { settings } from '../settings.ts';
import { askGoogle, refused, type GoogleRequest, type OAuthClient } from './oauth.ts';

/** The requests to the mail service, by the names of its client's operations. */

type Options = Record<string, unknown> | null | undefined;
/**
 * The path is relative to the user's mailbox and has no slash in front.
 */
export type MailRequest = GoogleRequest & { path: string };

const shownLabel = { labelListVisibility: 'labelShow', messageListVisibility: 'show' };
/**
 * Picks the two lists of labels; other options don't reach the body. Without options both are
 * undefined.
 */
const labelsOf = (options: Options): object => ({
  addLabelIds: options?.['addLabelIds'],
  removeLabelIds: options?.['removeLabelIds'],
});

/** Those whose answer goes to the caller as it is. */
export const plainCalls = {
  // The order of the spreads decides: options override the defaults, and the name overrides both.
  // With the name "Work" and the options `{ name: 'x', labelListVisibility: 'labelHide' }` the
  // label is called "Work" and hidden in the list.
  createLabel: (name: string, options?: Options): MailRequest => ({
    method: 'POST',
    path: 'labels',
    body: { ...shownLabel, ...options, name },
  }),
  getLabel: (id: string): MailRequest => ({ path: pathTo`labels/${id}` }),
  // Here the name can only come from the options. Visibilities that they leave out are sent as
  // shown, not left as they were.
  updateLabel: (id: string, options?: Options): MailRequest => ({
    method: 'PUT',
    path: pathTo`labels/${id}`,
    body: { ...shownLabel, ...options },
  }),
  listLabels: (): MailRequest => ({ path: 'labels' }),
  listDrafts: (query?: Options): MailRequest => ({ path: 'drafts', query }),
  listMessages: (query?: Options): MailRequest => ({ path: 'messages', query }),
  // `full` is only the default: a `format` in the options wins.
  getThread: (id: string, options?: Options): MailRequest => ({
    path: pathTo`threads/${id}`,
    query: { format: 'full', ...options },
  }),
  listThreads: (query?: Options): MailRequest => ({ path: 'threads', query }),
};

/** Those that only say that they are done. */
export const silentCalls = {
  deleteLabel: (id: string): MailRequest => ({ method: 'DELETE', path: pathTo`labels/${id}` }),
  // Unless `permanently` is set the thread goes to the trash, from where `untrashThread` brings it
  // back. A deleted one is gone.
  trashThread: (id: string, permanently?: boolean): MailRequest =>
    permanently
      ? { method: 'DELETE', path: pathTo`threads/${id}` }
      : { method: 'POST', path: pathTo`threads/${id}/trash` },
  untrashThread: (id: string): MailRequest => ({ method: 'POST', path: pathTo`threads/${id}/untrash` }),
  updateThread: (id: string, options?: Options): MailRequest => ({
    method: 'POST',
    path: pathTo`threads/${id}/modify`,
    body: labelsOf(options),
  }),
};

/** Those with messages: what they answer is loaded into one. */
export const messageCalls = {
  createDraft: (raw: string): MailRequest => ({ method: 'POST', path: 'drafts', body: { message: { raw } } }),
  getDraft: (id: string): MailRequest => ({ path: pathTo`drafts/${id}` }),
  // The id stands both in the path and in the body.
  updateDraft: (id: string | undefined, raw: string): MailRequest => ({
    method: 'PUT',
    path: pathTo`drafts/${id}`,
    body: { id, message: { raw } },
  }),
  // The draft is named in the body only, since the path is the same for all drafts. The text goes
  // along with it.
  sendDraft: (id: string, raw: string): MailRequest => ({
    method: 'POST',
    path: 'drafts/send',
    body: { id, message: { raw } },
  }),
  deleteDraft: (id: string): MailRequest => ({ method: 'DELETE', path: pathTo`drafts/${id}` }),
  getMessage: (id: string, options?: Options): MailRequest => ({
    path: pathTo`messages/${id}`,
    query: { format: 'full', ...options },
  }),
  // An attachment is found by its own id together with that of its message.
  getAttachment: (messageId: string | undefined, id: string): MailRequest => ({
    path: pathTo`messages/${messageId}/attachments/${id}`,
  }),
  send: (raw: string): MailRequest => ({ method: 'POST', path: 'messages/send', body: { raw } }),
  // Takes the whole body from the caller, where `send` wraps a raw text, and lets options into the
  // query.
  insert: (body: object, query?: Options): MailRequest => ({ method: 'POST', path: 'messages', query, body }),
  modify: (id: string | undefined, options?: Options): MailRequest => ({
    method: 'POST',
    path: pathTo`messages/${id}/modify`,
    body: labelsOf(options),
  }),
  // Deletes for good; `trash` is the one that can be undone.
  deleteMessage: (id: string | undefined): MailRequest => ({
    method: 'DELETE',
    path: pathTo`messages/${id}`,
  }),
  trash: (id: string | undefined): MailRequest => ({ method: 'POST', path: pathTo`messages/${id}/trash` }),
  untrash: (id: string | undefined): MailRequest => ({
    method: 'POST',
    path: pathTo`messages/${id}/untrash`,
  }),
};

/** The mailbox of whoever has let the app in. */
export const mailbox = {
  // All but the path is handed on to `askGoogle` unchanged.
  async ask(auth: OAuthClient | undefined, { path, ...request }: MailRequest): Promise<any> {
    try {
      // The `await` is needed: without it a rejected request would leave the `try` unseen, and the
      // error would not pass through `refused`.
      return await askGoogle(auth, `${settings.google.mail}/gmail/v1/users/me/${path}`, request);
    } catch (error) {
      throw refused(error);
    }
  },
};
export type Mailbox = typeof mailbox;
