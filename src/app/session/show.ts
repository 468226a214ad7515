import type { Waiting } from '../../shared/coroutine.ts';
import { encodeMarkup } from '../../shared/markup.ts';
import type { ClubSession } from '../session.ts';
import { settings } from '../settings.ts';

export function* showPicture(app: ClubSession, fileName: string): Waiting<void> {
  const address = encodeMarkup(app.PathFiles + encodeURIComponent(fileName));
  yield* app.popup({
    ...{ type: 'alert', style: 'image-zoom', message: `<img src='${address}'>` },
    buttons: [{ id: 1, text: 'Chiudi' }],
  });
}

export function* showDirections(
  app: ClubSession,
  latitude: number | null,
  longitude: number | null,
): Waiting<void> {
  if (latitude == null || longitude == null) return;
  const query = `api=1&destination=${latitude},${longitude}&travelmode=driving`;
  yield* app.open(`${settings.directionsUrl}?${query}`, '_system');
}
