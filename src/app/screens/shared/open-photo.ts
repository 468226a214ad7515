import type { Waiting } from '../../../shared/coroutine.ts';
import type { ClubSession } from '../../session.ts';

const inApp = 'enableViewportScale=yes,location=no,clearcache=yes,closebuttoncaption=Chiudi';

/** Opens an uploaded picture by itself; a phone does so within the app. */
export function* openPhoto(app: ClubSession, fileName: string | null): Waiting<void> {
  if (fileName?.trim()) yield* app.open(app.PathFiles + encodeURIComponent(fileName), '', inApp);
}
