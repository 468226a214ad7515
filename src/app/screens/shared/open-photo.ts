import type { Waiting } from '../../../shared/coroutine.ts';
import type { ClubSession } from '../../session.ts';

const inApp = 'enableViewportScale=yes,location=no,clearcache=yes,closebuttoncaption=Chiudi';

/** Where an uploaded picture opens by itself; nowhere without one. */
export const photoAddress = (app: ClubSession, fileName: string | null | undefined): string =>
  fileName?.trim() ? app.PathFiles + encodeURIComponent(fileName) : '';

/** Opens an uploaded picture by itself; a phone does so within the app. */
export function* openPhoto(app: ClubSession, fileName: string | null): Waiting<void> {
  const address = photoAddress(app, fileName);
  if (address) yield* app.open(address, '', inApp);
}
