import {
  installHint,
  pictureUpload,
  ScreenshotFault,
  takePicture,
  uploadAddress,
  uploadPicture,
} from '../../web/screenshot.ts';
import type {
  FeedbackClient,
  FeedbackResponse,
  FeedbackState,
  PopupRequest,
} from '../runtime/frame/feedback.ts';
import { appContainer, Client, isOffline } from '../runtime/namespace.ts';
import { getCookie } from '../runtime/page.ts';
import { base64FileDecode, getRESTQueryString } from '../runtime/requests.ts';
import { View } from '../runtime/view.ts';
import { words } from '../runtime/words.ts';
import { make } from '../ui/make.ts';
import { textsOf, type FeedbackPopupOptions, type Texts } from './options.ts';

/** The popup in which somebody who uses the app writes a ticket about it, with a picture of the screen if he likes. */

interface Ticket {
  fromApp: true;
  op: 'addticket';
  authorName: string;
  description: string;
  sourceObj: string;
}

/** "hidden" while the picture is taken, which must not show the popup; "sending" while a message says that it goes on. */
type State = 'writing' | 'sent' | 'hidden' | 'sending' | 'ended';

interface Popup {
  texts: Texts;
  viewId: string | undefined;
  state: State;
  backdrop: HTMLElement;
  form: HTMLElement;
  message: HTMLElement;
  author: HTMLInputElement;
  description: HTMLTextAreaElement;
  screenshot: HTMLInputElement;
  submit: HTMLButtonElement;
  close: HTMLButtonElement;
}

type Outcome = Partial<FeedbackResponse> & { msg?: string };

const authorCookie = 'feedbackPopupAuthor';

/** What was written and not sent: the next popup shows it again. */
let kept = '';

/** Has sent its ticket. Somebody may have closed it since, and write the next one. */
let sender: { popup: Popup; timer: number } | undefined;

/** Milliseconds after which nobody will answer any more. */
const patience = 60_000;

export class FeedbackTools implements FeedbackClient {
  readonly #state: FeedbackState;
  #popup: Popup | undefined;
  /** Waits for its picture. */
  #waiting: Ticket | undefined;

  constructor(state: FeedbackState) {
    this.#state = state;
    const { enabled, serverUrl, ide } = state;
    window.parent.postMessage({ type: 'isFeedbackEnabledResponse', enabled, serverUrl, ide }, '*');
  }

  // ---- The popup ----

  showAddFeedbackPopup({ opt = {} }: PopupRequest): void {
    const options = opt as FeedbackPopupOptions;
    const texts = textsOf(options);
    const popup = build(texts, options.viewId);
    this.#popup = popup;
    const { backdrop, author, description, screenshot, submit, close } = popup;
    const check = (): void => {
      submit.disabled = popup.state !== 'writing' || !author.value || !description.value;
    };
    for (const field of [author, description]) field.addEventListener('input', check);
    check();
    screenshot.addEventListener('change', () =>
      screenshot.parentElement!.classList.toggle('checked', screenshot.checked),
    );
    submit.addEventListener('click', () => this.#addFeedback(popup));
    close.addEventListener('click', () => closeForm(popup));
    backdrop.addEventListener('click', ({ target }) => {
      const isOutside = (target as HTMLElement).classList.contains('feedbackclose');
      const canSend = popup.state === 'writing' && !submit.disabled;
      if (isOutside && !canSend && popup.state !== 'hidden' && popup.state !== 'sending') closeForm(popup);
    });
    // Nothing outside an open dialog can be pressed.
    const dialog = [...document.querySelectorAll('dialog[open]')].at(-1);
    (dialog ?? appContainer()).append(backdrop);
    if (!this.#state.enabled) showOutcome(popup, { err: words.feedback.off });
    if (this.#state.ide && !isOffline()) showOutcome(popup, { err: words.feedback.onlyInstalled });
  }

  /** An answer belongs to the popup that has asked; a late one, to none that is being written. */
  updateAddFeedbackPopup(outcome: Outcome): void {
    const popup = sender?.popup ?? this.#popup;
    if (!popup || popup.state === 'writing') return;
    if (!outcome.msg) {
      clearTimeout(sender?.timer);
      sender = undefined;
    }
    showOutcome(popup, outcome);
  }

  // ---- The ticket ----

  #addFeedback(popup: Popup): void {
    const { author, description, screenshot, submit } = popup;
    popup.state = 'sent';
    submit.disabled = true; // one ticket for each popup, however often somebody presses
    clearTimeout(sender?.timer);
    const timer = window.setTimeout(
      () => this.updateAddFeedbackPopup({ err: words.feedback.failed }),
      patience,
    );
    sender = { popup, timer };
    kept = description.value;
    const ticket: Ticket = {
      fromApp: true,
      op: 'addticket',
      authorName: author.value,
      description: description.value,
      sourceObj: JSON.stringify({ viewId: popup.viewId ?? this.getCurrentViewId() }),
    };
    const { mainFrame: frame } = Client;
    frame.setCookie({ name: authorCookie, value: author.value, options: { exdays: 999 } });
    if (screenshot.checked) {
      popup.state = 'hidden';
      popup.backdrop.classList.add('feedback-invisible');
      if (frame.device.isMobile && frame.device.hasNativeShell()) {
        const content = { cmd: `msgType=${pictureUpload}`, feedback: ticket };
        frame.sendEvents([{ id: 'getFeedbackScreenshot', content }]);
        return;
      }
      this.#waiting = ticket;
      this.#takeScreenshot(popup).then(
        (url) => this.screenshotCallback({ url }),
        (error: Error) => {
          const isMissing = error instanceof ScreenshotFault && error.reason === 'missing';
          this.screenshotCallback({ err: isMissing ? installHint() : error.message });
        },
      );
      return;
    }
    frame.sendEvents([{ id: 'feedbackCommand', content: ticket }]);
  }

  /** The page around the app may have taken the picture, too: the first answer counts. */
  screenshotCallback({ url, err }: { url?: string; err?: unknown }): void {
    const ticket = this.#waiting;
    this.#waiting = undefined;
    if (!ticket) return;
    if (!url) return this.updateAddFeedbackPopup({ err });
    Client.mainFrame.sendEvents([{ id: 'feedbackCommand', content: { ...ticket, screenshot: url } }]);
  }

  async #takeScreenshot({ texts }: Popup): Promise<string> {
    const data = await takePicture(500); // the popup is hidden by then
    this.updateAddFeedbackPopup({ msg: texts.sendingMessage.caption });
    const address = uploadAddress(isOffline(), this.#state.serverUrl, getRESTQueryString);
    return uploadPicture(address, base64FileDecode(data));
  }

  /** The screen on top: the last one within another, or the first. */
  getCurrentViewId(): string | undefined {
    const views = Object.values(Client.eleMap).filter((one) => (one as unknown) instanceof View);
    return (views.findLast((view) => view['parent']) ?? views[0])?.id;
  }
}

function build(texts: Texts, viewId: string | undefined): Popup {
  const message = make('div', 'feedback-message-cnt feedback-invisible');
  message.role = 'status';
  const title = make('h2', 'feedbackclose feedback-writing', texts.title.caption);
  const author = make('input', 'feedback-writing');
  author.value = texts.author.caption || getCookie(authorCookie);
  author.placeholder = texts.author.placeholder;
  const description = make('textarea', 'feedback-textarea feedback-writing');
  description.rows = 5;
  description.value = texts.description.caption || kept;
  description.placeholder = texts.description.placeholder;
  const screenshot = make('input');
  screenshot.type = 'checkbox';
  screenshot.checked = texts.screenshot.checked;
  const label = make('label', 'screenshot-checkbox', screenshot, make('span'), texts.screenshot.caption);
  label.classList.toggle('checked', screenshot.checked);
  const submit = make('button', 'feedback-submit feedback-writing', texts.submit.caption);
  const close = make('button', 'feedback-close', texts.cancel.caption);
  for (const node of [title, author, description]) node.setAttribute('dontholdcaret', 'true');
  for (const [node, { style }] of [
    [title, texts.title],
    [author, texts.author],
    [description, texts.description],
    [submit, texts.submit],
    [close, texts.cancel],
  ] as const)
    Object.assign(node.style, style);
  const form = make(
    'div',
    'feedbackform',
    message,
    title,
    author,
    description,
    make('div', 'feedback-formrow feedback-writing', label),
    make('div', 'feedback-buttons', submit, close),
  );
  form.role = 'dialog';
  const backdrop = make('div', 'feedbackscreen feedbackclose visible', form);
  return {
    ...{ texts, viewId, state: 'writing' as const, backdrop, form, message },
    ...{ author, description, screenshot, submit, close },
  };
}

/** Shows how it has ended; with a `msg`, how it goes on. */
function showOutcome(popup: Popup, { err, msg }: Outcome): void {
  const { texts, message, close } = popup;
  if (err instanceof Array) message.replaceChildren(...(err as (Node | string)[]));
  else if (err) message.textContent = typeof err === 'string' ? err : words.feedback.failed;
  else message.textContent = msg ?? texts.successMessage.caption;
  popup.state = msg ? 'sending' : 'ended';
  const { style } = err ? { style: {} } : msg ? texts.sendingMessage : texts.successMessage;
  message.removeAttribute('style');
  Object.assign(message.style, style);
  close.classList.toggle('feedback-invisible', msg !== undefined);
  close.classList.toggle('feedback-positive', !err && !msg);
  close.textContent = texts.close.caption;
  for (const name of Object.keys(texts.cancel.style)) Reflect.set(close.style, name, '');
  Object.assign(close.style, texts.close.style);
  popup.form.classList.add('feedback-popup-small');
  for (const node of popup.form.querySelectorAll('.feedback-writing'))
    node.classList.add('feedback-invisible');
  message.classList.remove('feedback-invisible');
  popup.backdrop.classList.remove('feedback-invisible');
  if (!err && !msg && kept === popup.description.value) kept = '';
}

function closeForm({ state, backdrop, description }: Popup): void {
  if (state === 'writing') kept = description.value;
  backdrop.remove();
}
