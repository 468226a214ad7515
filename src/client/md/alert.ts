import { pressCounts } from '../runtime/frame/touches.ts';
import { appContainer, Client } from '../runtime/namespace.ts';
import { words } from '../runtime/words.ts';
import { make } from '../ui/make.ts';
import { downgrade, upgrade } from './kit.ts';
import { hideDialog, showDialog } from './native-dialog.ts';

const AlertType = { ALERT: 'a', CONFIRM: 'c', PROMPT: 'p' } as const;
export type AlertKind = (typeof AlertType)[keyof typeof AlertType];

/** All texts show as they are. */
export interface AlertOptions {
  title?: string | undefined;
  content?: string | undefined;
  /** What a prompt begins with. */
  inputValue?: string | undefined;
  /** The captions of OK and Cancel. */
  actions?: readonly string[] | null | undefined;
}

type Answer = boolean | string | null | undefined;

/** What it means to close a box without an answer. */
const refusals = { a: undefined, c: false, p: null } as const;

/** A box with a message or a question. It gives one answer, however it closes. */
export class MDAlert {
  static readonly AlertType = AlertType;
  private readonly kind: AlertKind;
  private readonly domObj: HTMLDialogElement;
  private readonly callback: ((answer?: any) => void) | undefined;

  constructor(kind: AlertKind, options: AlertOptions = {}, callback?: (answer?: any) => void) {
    const { title, content, inputValue, actions } = options;
    this.kind = kind;
    this.callback = callback;
    const body = make('div', 'mdl-dialog__content');
    if (content) body.append(textNode('p', '', content));
    const input = kind === AlertType.PROMPT ? make('input', 'mdl-textfield__input') : undefined;
    const accept = (): void => this.close(input ? input.value : kind === AlertType.CONFIRM || undefined);
    if (input) {
      input.value = inputValue ?? '';
      input.ariaLabel = content || title || '';
      input.addEventListener('keydown', (event) => {
        if (event.key !== 'Enter' || event.isComposing) return;
        event.preventDefault(); // or else it also presses what has the focus next
        accept();
      });
      body.append(make('div', 'mdl-textfield mdl-js-textfield', input));
    }
    const buttons = [makeButton(actions?.[0] || 'OK', accept)];
    if (kind !== AlertType.ALERT) buttons.push(makeButton(actions?.[1] || words.cancel, () => this.close()));
    this.domObj = make('dialog', 'mdl-dialog', body, make('div', 'mdl-dialog__actions', ...buttons));
    if (title) this.domObj.prepend(textNode('div', 'mdl-dialog__title', title));
    this.domObj.addEventListener('close', () => this.close());
    this.show();
  }

  private show(): void {
    const { domObj } = this;
    appContainer().append(domObj);
    for (const node of domObj.querySelectorAll<HTMLElement>('[class*="mdl-js-"]')) upgrade(node);
    try {
      showDialog(domObj);
    } catch (error) {
      this.close(); // whoever has asked would wait for good
      throw error;
    }
  }

  close(answer: Answer = refusals[this.kind]): void {
    const { domObj } = this;
    if (!domObj.isConnected) return;
    hideDialog(domObj);
    downgrade(domObj);
    domObj.remove();
    this.callback?.(answer);
  }
}
Client['MDAlert'] = MDAlert;

function textNode(tag: string, className: string, text: unknown): HTMLElement {
  const node = make(tag, className);
  node.innerText = String(text);
  return node;
}

function makeButton(caption: string, press: () => void): HTMLButtonElement {
  const button = make('button', 'mdl-button mdl-js-button mdl-js-ripple-effect', String(caption));
  button.type = 'button';
  button.addEventListener('click', (event) => {
    if (pressCounts(event)) press();
  });
  return button;
}
