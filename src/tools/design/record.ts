import type { UiEvent } from '../../shared/wire/ui-event.ts';
import { placeOf } from './places.ts';
import {
  cookiesOf,
  isPress,
  renewCookie,
  saveRecording,
  type CookieCommand,
  type Cookies,
  type RecordedEvent,
  type Step,
  type Tag,
} from './recording.ts';
import { TestPage } from './test-page.ts';

/** Opens the recorder, and keeps what is done there until somebody saves it. */
export function recordTest(): void {
  const steps: Step[] = [];
  const popups: string[] = [];
  let cookies: Cookies | undefined;
  /** Nobody has done anything yet: a login that the app renews now is still the one with which the recording began. */
  let isUntouched = true;

  const page = new TestPage('r', {
    events(events) {
      cookies ??= cookiesOf(page.app.document);
      isUntouched &&= !events.some(isPress);
      const recorded = events.flatMap(described);
      if (recorded.length) steps.push({ events: recorded });
      page.send(events);
    },
    command({ obj, id, cnt }) {
      if (!obj && id === 'setCookie' && isUntouched) renewCookie(cookies!, cnt as CookieCommand);
    },
    popup: (text) => void popups.push(text),
    order({ id, content }) {
      if (id === 'saveTaggingData') steps.push({ tags: (content as Tag[]).map(placed) });
      else if (id === 'saveTestAuto')
        saveRecording({ description: String(content), cookies: cookies ?? {}, steps, popups });
      else if (id === 'getTestProperties' || id === 'setTaggingData') page.send([{ id, content }]);
    },
  });

  const placed = (tag: Tag): Tag => ({ ...tag, at: placeOf(page.app.Client, tag.elId) });
  /** What closes by itself does so at a replay, too. */
  const described = (event: UiEvent): RecordedEvent[] => {
    if (event.id === 'popupBoxReturn' && !page.settle(event)) return [];
    return [{ ...event, at: event.obj ? placeOf(page.app.Client, event.obj) : undefined }];
  };
}
