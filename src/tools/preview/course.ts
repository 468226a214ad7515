/*
 * Fills the popups of a course with the environment's texts and shows at most one of them at a
 * time. The start popup comes first and its button closes it; a later result opens the "ok" or
 * "ko" popup, whose button reports to the opener. The popups' elements must already be in the
 * page, as they are looked up by id without a check.
 */
import { getURLParam } from '../host/address.ts';

/** A course shows what to build, and says whether the app does it. */

/** Texts of the environment; those of buttons are markup. */
export interface CourseTexts {
  appTitle: string;
  previewTitle: string;
  previewText: string;
  buttonTitle: string;
  verificationOk: string;
  verificationOkSubtitle: string;
  verificationKO: string;
  backbutton: string;
}

type Popup = 'start' | 'ok' | 'ko';

const node = (name: string): HTMLElement => document.getElementById(`course-preview-${name}`)!;

function show(popup?: Popup): void {
  // Without a popup the surrounding element is hidden too, and no name matches below.
  document.getElementById('course-preview')!.classList.toggle('visible', popup !== undefined);
  for (const one of ['start', 'ok', 'ko']) node(`${one}-popup`).classList.toggle('visible', one === popup);
}

export function startCourse(texts: CourseTexts): void {
  for (const end of ['', '-ok', '-ko']) node(`app-title${end}`).textContent = texts.appTitle;
  node('preview-title').textContent = texts.previewTitle;
  node('text').textContent = texts.previewText;
  node('ok-title').textContent = texts.verificationOk;
  node('ok-message').textContent = texts.verificationOkSubtitle;
  node('ko-title').textContent = texts.verificationKO;
  node('start-button').innerHTML = texts.buttonTitle;
  node('ok-button').innerHTML = node('ko-button').innerHTML = texts.backbutton;
  node('start-button').onclick = () => show();
  show('start');
}

/** Tells whoever takes the course, and then whoever has opened the page. */
export function showResult(result: 'ok' | 'ko', text?: string): void {
  if (getURLParam('course') !== 'play') return;
  // Without a text the message stays as it is; startCourse fills only the one for "ok".
  if (text !== undefined) node(`${result}-message`).textContent = text;
  // Assigning onclick replaces the handler of an earlier result, so one click sends one message.
  node(`${result}-button`).onclick = () => {
    (window.opener as Window | null)?.postMessage({ type: 'verify-preview', result }, location.origin);
    window.top?.close();
  };
  show(result);
}
