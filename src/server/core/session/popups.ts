import { wait, type Resumer } from '../../../shared/coroutine.ts';
import { generateUID24 } from '../../../shared/ids.ts';
import type { PopupOptions } from '../../../shared/wire/popup-options.ts';
import type { PopupAnswer } from '../../../shared/wire/ui-event.ts';
import { askPerson } from '../process/handling.ts';
import { later } from '../process/turns.ts';
import type { Session } from './session.ts';

export function alert(session: Session, value: unknown): void {
  const text = textOf(value);
  const { notification, isInShell } = session.device;
  if (isInShell && notification) return notification.alert(text);
  session.popupBoxContent.push(text);
  session.sendCommands([{ id: 'alert', cnt: text }]);
}

export function* confirm(session: Session, value: unknown): Generator<unknown, boolean, any> {
  const txt = textOf(value);
  const { notification, isInShell } = session.device;
  if (isInShell && notification) {
    const button = yield* askPerson<number>((resume) =>
      notification.confirm(txt, undefined, undefined, resume),
    );
    return button === 1;
  }
  return yield* askPerson<boolean>((resume) => ask(session, 'confirm', txt, resume, { txt }));
}

export function* prompt(
  session: Session,
  value: unknown,
  preset: unknown,
): Generator<unknown, string | null, any> {
  const txt = textOf(value);
  // Callers without a preset text may put their callback in its place.
  const callback = typeof preset === 'function' ? (preset as (text: string | null) => void) : undefined;
  const def = callback || preset === undefined ? undefined : textOf(preset);
  const { notification, isInShell } = session.device;
  let answer: string | null;
  if (isInShell && notification) {
    const { buttonIndex, input1 } = yield* askPerson<{ buttonIndex: number; input1: string }>((resume) =>
      notification.prompt(txt, undefined, undefined, def, resume),
    );
    answer = buttonIndex === 1 ? input1 : null;
  } else {
    answer = yield* askPerson<string | null>((resume) => ask(session, 'prompt', txt, resume, { txt, def }));
  }
  callback?.(answer);
  return answer;
}

export function popup(session: Session, options?: PopupOptions): Generator<unknown, any, any> {
  const content = options ? JSON.stringify(options) : '';
  const open = (resume: Resumer<any>): void => ask(session, 'popup', content, resume, { options });
  return options?.type === 'loading' ? wait(open) : askPerson(open);
}

function ask(session: Session, id: string, content: string, answer: Resumer<any>, cnt: object): void {
  const cbId = generateUID24();
  session.popupBoxCallback[cbId] = answer;
  session.popupBoxContent.push(content);
  session.sendCommands([{ id, cnt: { ...cnt, cbId } }]);
}

/** The client's answer: whoever asked goes on in the next turn, the other clients close the same popup. */
export function popupBoxReturn(session: Session, answer: PopupAnswer): PopupAnswer {
  const { cbId, res } = answer ?? {};
  const waiting = cbId === undefined ? undefined : session.popupBoxCallback[cbId];
  if (waiting) {
    delete session.popupBoxCallback[cbId!];
    session.popupBoxContent.pop();
    later(session, () => waiting(res));
  }
  session.sendCommands([{ id: 'closePopup', cnt: cbId }]);
  return answer;
}

/** A text as it is, a record as JSON. */
export function textOf(value: unknown): string {
  if (typeof value !== 'object' || value === null) return String(value ?? '');
  try {
    return JSON.stringify(value);
  } catch {
    return 'object';
  }
}
