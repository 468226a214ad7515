import type { PhoneRequest } from '../shared/bridge/phone.ts';

/**
 * Follows something for an app, in place of what it has followed so far, and tells it under the event's name. After the end
 * nothing is told, whatever the phone still reports.
 */
export function follow(
  request: PhoneRequest,
  event: string,
  start: (tell: (content: unknown) => void) => () => void,
): void {
  request.release('watch');
  let isOpen = true;
  const stop = start((content) => {
    if (isOpen) request.sendEvent(event, content);
  });
  request.hold('watch', () => {
    isOpen = false;
    stop();
  });
}
