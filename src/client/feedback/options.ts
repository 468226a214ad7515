import { words } from '../runtime/words.ts';

/** Texts and styles of the popup, as the app gives them: each a text, or a record of more. */

export type Style = Record<string, string>;

export interface TextOption {
  caption?: string;
  placeholder?: string;
  checked?: boolean;
  style?: Style;
}

type Given = string | TextOption;

export interface FeedbackPopupOptions {
  title?: Given;
  author?: Given;
  description?: Given;
  /** The checkbox's label. */
  screenshot?: Given;
  submit?: Given;
  /** The button that closes: while somebody writes, and after that. */
  cancel?: Given;
  close?: Given;
  successMessage?: Given;
  sendingMessage?: Given;
  /** The screen that the ticket is about. */
  viewId?: string;
}

const { feedback, close } = words;

const captions = {
  title: feedback.title,
  author: '',
  description: '',
  screenshot: feedback.screenshot,
  submit: feedback.submit,
  cancel: close,
  close,
  successMessage: feedback.sent,
  sendingMessage: feedback.sending,
};

const placeholders: Record<string, string> = {
  author: feedback.author,
  description: feedback.description,
};

export type Texts = Record<keyof typeof captions, Required<TextOption>>;

/** Empty texts count as absent; only the button that sends may have none. */
export function textsOf(options: FeedbackPopupOptions): Texts {
  const read = ([name, usual]: [string, string]): [string, Required<TextOption>] => {
    const given = options[name as keyof Texts];
    const option: TextOption = typeof given === 'string' ? { caption: given } : (given ?? {});
    const { caption, placeholder, checked = false, style = {} } = option;
    const text = name === 'submit' ? (caption ?? usual) : caption || usual;
    return [name, { caption: text, placeholder: placeholder || (placeholders[name] ?? ''), checked, style }];
  };
  return Object.fromEntries(Object.entries(captions).map(read)) as Texts;
}
