import { Client } from '../namespace.ts';

/** The test recorder: a page that shows the app in a frame, tags its elements and plays tests. */

const recorderPage = 'client/testautoPreview';

/** Notes whether the recorder shows this page. */
export function detect(): void {
  try {
    Client.isTestAuto = window.top!.location.pathname.includes(recorderPage);
  } catch {
    // The top window belongs to another site, and so it is no recorder.
  }
}

export function sendMessageToTestAuto(message: unknown): void {
  window.parent.postMessage(message, '*');
}

/** Hands on what a replayed check has found. */
export function getTaggingDataResults(taggingData: unknown): void {
  Client.mainFrame.sendMessageToTestAuto({
    type: 'testAutoMsg',
    content: { id: 'taggingDataResults', taggingData },
  });
}
