const fields = [
  'accuracy',
  'altitude',
  'altitudeAccuracy',
  'heading',
  'latitude',
  'longitude',
  'speed',
] as const;

/** Where somebody is, as apps get to know it. Nothing tells the time. */
export type PositionRecord = Partial<Record<(typeof fields)[number], number | null>>;

export const recordOf = ({ coords }: GeolocationPosition): PositionRecord =>
  Object.fromEntries(fields.map((field) => [field, coords[field]]));

/** By the code of the error, from 1. */
const errorTexts = [
  'User denied the request for Geolocation.',
  'Location information is unavailable.',
  'The request to get user location timed out.',
];
export const errorTextOf = ({ code }: Pick<GeolocationPositionError, 'code'>): string =>
  errorTexts[code - 1] ?? 'An unknown error occurred.';
