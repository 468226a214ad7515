import { expect, test } from 'vitest';
import type { Giro } from '../documents/giro.ts';
import { placeIn, placeValues } from './places.ts';
import { rideValues } from './ride-copy.ts';
import { infoWindow, keyOfMarker, markerOf } from './ride-marker.ts';

const point = { lat: 45.9, lng: 0 };

test.each([
  ['R', { LuogoRitrovo: 'Lido', LatitudineRitrovo: 45.9, LongitudineRitrovo: 0 }, { text: 'Lido', point }],
  ['P', { LuogoPartenza: null, LatitudinePartenza: 45.9, LongitudinePartenza: null }, { text: '' }],
  ['T', { LuogoRitrovo: 'Lido' }, { text: '' }],
  ['X' as 'T', { LuogoTT: 'Lido' }, { text: '' }],
] as const)('the place "%s" of %o', (kind, doc, place) => {
  expect(placeIn(doc, kind)).toEqual(place);
});

test('a place is written into its own columns', () => {
  expect(placeValues('T', { text: 'Malga', point })).toEqual({
    LuogoTT: 'Malga',
    LatitudineTT: 45.9,
    LongitudineTT: 0,
  });
  expect(placeValues('X' as 'T', { text: 'Malga', point })).toEqual({});
});

test('an event takes everything from its ride, also what that does not have', () => {
  const ride = {
    Codice: 'g',
    IDUtente: 'ada',
    Titolo: 'Lago',
    Km: 17,
    FileFoto: null,
    linkWhip: 'https://w',
  };
  const values = rideValues(ride as Giro);
  expect(values).toMatchObject({
    IDGiro: 'g',
    Titolo: 'Lago',
    Km: 17,
    FileFoto: null,
    linkStrava: 'https://w',
  });
  expect(Object.keys(values)).toHaveLength(20);
  expect(values).not.toHaveProperty('IDUtente');
});

test.each([
  [3, 4, 2, ['primary', 'primary', 'primary', 'vibrant', 'vibrant', 'orange', 'lime']],
  [0, null, 6, Array(5).fill('vibrant')],
  [null, 1, 5, [...Array<string>(5).fill('vibrant'), 'green', 'danger']],
])(
  'rating %j and grades %j, %j on the map',
  (IndiceMorvisco, DifficoltaFisica, DifficoltaTecnica, colours) => {
    const ride = { Codice: 'a', Titolo: 'Su <b> & giù', IndiceMorvisco, DifficoltaFisica, DifficoltaTecnica };
    const [title, icons] = infoWindow(ride).split('</p>') as [string, string];
    expect(title).toContain('<b>Su &lt;b&gt; &amp; giù</b>');
    expect([...icons.matchAll(/color-(\w+)/g)].map(([, colour]) => colour)).toEqual(colours);
  },
);

test('a marker leads back to its ride, and made-up ones to none', () => {
  expect(keyOfMarker(markerOf({ Codice: 'oZ+/aB3dE6gH9jK2mN5pQ8s=' }))).toBe('oZ+/aB3dE6gH9jK2mN5pQ8s=');
  expect([keyOfMarker('%'), keyOfMarker(''), keyOfMarker({}), keyOfMarker(undefined)]).toEqual(
    Array(4).fill(undefined),
  );
});
