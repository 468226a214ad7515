import { Client } from '../runtime/namespace.ts';

/** The questions of the server side that stand open in a family's dialogs. Each is answered once, however it closes. */

interface Question {
  /** The server side's name for whoever waits for the answer. */
  cbId: string | undefined;
  close: () => void;
}

const open = new Set<Question>();

/** Notes a question; `close` takes it off the page. The result answers it, the first time only. */
export function noteQuestion(cbId: string | undefined, close: () => void): (res?: unknown) => void {
  const question = { cbId, close };
  open.add(question);
  return (res) => {
    if (open.delete(question) && cbId) Client.mainFrame.answer(cbId, res);
  };
}

/** Closes the questions of that callback. Without one it is a notice that has been read: questions stay. */
export function closeQuestions(cbId?: string): void {
  for (const { cbId: own, close } of [...open]) if (own === cbId) close();
}
