import type { Question } from '../runtime/frame/commands.ts';
import type { MainFrame } from '../runtime/frame/main-frame.ts';
import { closeQuestions, noteQuestion } from '../ui/questions.ts';
import { MDAlert, type AlertKind } from './alert.ts';

const { ALERT, CONFIRM, PROMPT } = MDAlert.AlertType;

/**
 * The popups that the server side asks of the frame, as boxes of the family. Those with options of their own are another
 * family's, which also closes them.
 */
export function replacePopups(frame: MainFrame): void {
  const closeOthers = frame.closePopup.bind(frame);
  const ask = (kind: AlertKind, { txt, def, cbId }: Partial<Question>): void => {
    const answer = noteQuestion(cbId, () => box.close());
    const box = new MDAlert(kind, { content: txt, inputValue: def }, answer);
  };
  Object.assign(frame, {
    alert: (txt: string) => ask(ALERT, { txt }),
    confirm: (question: Question) => ask(CONFIRM, question),
    prompt: (question: Question) => ask(PROMPT, question),
    closePopup(cbId?: string) {
      closeQuestions(cbId);
      closeOthers(cbId);
    },
  });
}
