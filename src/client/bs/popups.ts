import bootbox from 'bootbox/bootbox.js';
import type { BoxOptions } from '../../shared/wire/popup-options.ts';
import { cleanMarkup } from '../../web/clean-markup.ts';
import type { Question } from '../runtime/frame/commands.ts';
import type { MainFrame } from '../runtime/frame/main-frame.ts';
import { words } from '../runtime/words.ts';
import { make } from '../ui/make.ts';
import { closeQuestions, noteQuestion } from '../ui/questions.ts';
import { hideModal, onKit, showModal } from './kit.ts';

/** The popups that the server side asks of the frame, as boxes of the kit. */

const kinds = ['alert', 'confirm', 'prompt', 'dialog'] as const;
type Kind = (typeof kinds)[number];

/** A text as it was typed. The kit takes nodes where it would read a text as markup. */
function plain(text: unknown): Node {
  const node = make('span');
  node.innerText = String(text ?? '');
  return node;
}

/** What the kit is told of a box. */
interface Box {
  buttons?: Record<
    string,
    { label?: Node | undefined; className?: string | undefined; callback?: () => void }
  >;
  [option: string]: unknown;
}

/** "message", "title|message" or "title|size|message". */
function partsOf(text: unknown): Box {
  const [title, size, ...more] = String(text ?? '').split('|');
  if (size === undefined) return { message: plain(title) };
  if (!more.length) return { title: title && plain(title), message: plain(size) };
  return { title: title && plain(title), size, message: plain(more.at(-1)) };
}

/** Shows a box; `done` gets the answer as soon as there is one, and once more when the box goes. */
function showBox(kind: Kind, options: Box, done: (res?: unknown) => void): HTMLElement {
  const callback = (res: unknown): void => done(res ?? undefined);
  if (kind === 'dialog') {
    for (const [key, button] of Object.entries(options.buttons ?? {})) button.callback = () => done(key);
  }
  const box = bootbox[kind]({ ...options, callback, show: false }).get(0);
  onKit(box, 'hide.bs.modal', () => done(kind === 'confirm' ? false : undefined));
  showModal(box);
  // The kit hears the key only when it is let go, which may have closed what lay above the box when it was pressed.
  let isPressed = false;
  box.addEventListener('keydown', ({ key }) => void (isPressed = key === 'Escape'));
  const guardKey = (event: Event): void => {
    if (!isPressed) event.stopPropagation();
  };
  box.addEventListener('keyup', guardKey, { capture: true });
  return box;
}

function ask(kind: Kind, options: Box, cbId: string | undefined): void {
  const answer = noteQuestion(cbId, () => hideModal(box));
  let box: HTMLElement;
  try {
    box = showBox(kind, options, answer);
  } catch (error) {
    answer(); // whoever has asked would wait for good
    throw error;
  }
}

const markup = (text?: string | null): Node | undefined => (text ? cleanMarkup(String(text)) : undefined);

/** Takes over what the server side says. A column without a value gives null, which is the same as nothing. */
function boxOf(kind: Kind, options: BoxOptions): Box {
  const box: Box = {};
  for (const name of ['onEscape', 'backdrop', 'closeButton', 'animate', 'className', 'size'] as const) {
    box[name] = options[name] ?? undefined;
  }
  box['title'] = markup(options.title);
  box['message'] = markup(options.message);
  // The kit refuses boxes without these.
  if (kind === 'prompt') box['title'] ??= plain('');
  else box['message'] ??= plain('');
  const buttons = Object.entries(options.buttons ?? {}).map(([key, button]) => {
    // Without a label a dialog shows the key, which the kit would read as markup; the other kinds have labels of their own.
    const label = markup(button?.label) ?? (kind === 'dialog' ? plain(key) : undefined);
    return [key, { label, className: button?.className ?? undefined }];
  });
  if (buttons.length) box.buttons = Object.fromEntries(buttons);
  return box;
}

export function replacePopups(frame: MainFrame): void {
  bootbox.addLocale('page', { OK: 'OK', CONFIRM: 'OK', CANCEL: words.cancel });
  bootbox.setLocale('page');
  const closeOthers = frame.closePopup.bind(frame); // those that another family has opened before
  Object.assign(frame, {
    alert(text: unknown) {
      showBox('alert', { ...partsOf(text), backdrop: true }, () => {});
    },
    confirm({ txt, cbId }: Question) {
      ask('confirm', { ...partsOf(txt), backdrop: true }, cbId);
    },
    prompt({ txt, def, cbId }: Question) {
      ask('prompt', { title: plain(txt), value: String(def ?? ''), backdrop: true }, cbId);
    },
    popup({ options, cbId }: { options?: BoxOptions | null; cbId?: string } = {}) {
      const kind = options?.type || 'alert';
      if (kinds.includes(kind)) ask(kind, boxOf(kind, options ?? {}), cbId);
      else if (cbId) frame.answer(cbId);
    },
    closePopup(cbId?: string) {
      closeQuestions(cbId);
      closeOthers(cbId);
    },
  });
}
