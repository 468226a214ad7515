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

/** The address that shows the way to a place, if it is on the map. */
export const directionsTo = (latitude: number | null, longitude: number | null): string =>
  latitude == null || longitude == null
    ? ''
    : `${settings.directionsUrl}?api=1&destination=${latitude},${longitude}&travelmode=driving`;

export function* showDirections(
  app: ClubSession,
  latitude: number | null,
  longitude: number | null,
): Waiting<void> {
  const address = directionsTo(latitude, longitude);
  if (address) yield* app.open(address, '_system');
}
