/*
 * Wires the page's buttons to a single recorder and starts it. The recorder looks up its elements
 * by id while it is built, so the markup has to be there before this code runs. `previewLoaded`
 * comes before the message to the opener, so the app's address is set by the time the opener hears
 * of it.
 */
import { designSettings } from '../../web/design-settings.ts';
import { recorderLoaded } from './messages.ts';
import { Recorder } from './recorder.ts';

document.title = designSettings.environment;
if (designSettings.fonts) {
  const letters = { rel: 'stylesheet', href: designSettings.fonts };
  document.head.append(Object.assign(document.createElement('link'), letters));
}

const recorder = new Recorder();
/** The design environment calls it on the page's window. */
Object.assign(window, { setProxy: recorder.setProxy.bind(recorder) });

const actions: Record<string, () => void> = {
  start: () => recorder.startTest(),
  stop: () => recorder.endTest(),
  pause: () => recorder.handleTestStatus('pause'),
  play: () => recorder.handleTestStatus('play'),
  step: () => recorder.stepForward(),
  continue: () => recorder.continue(),
  save: () => recorder.saveRecording(),
  delete: () => recorder.closeWindow(),
  close: () => recorder.closeWindow(true),
};
// Each `data-action` in the markup has to be a key of `actions`; with another value the button
// gets no listener.
for (const button of document.querySelectorAll<HTMLElement>('[data-action]'))
  button.addEventListener('click', actions[button.dataset['action']!]!);
recorder.previewLoaded();
(window.opener as Window | null)?.postMessage(recorderLoaded, location.origin);
