import { expect, test } from 'vitest';
import { pathInView, placeOf } from './place.ts';

const point = { lat: 45.7, lng: 0 };

test.each<[unknown, unknown]>([
  [undefined, { lat: 0, lng: 0 }],
  ['', { lat: 0, lng: 0 }],
  [point, point],
  [{ lat: '45.7', lng: 0 }, point],
  [{ latLng: point, name: 'x' }, point],
  [{ lat: () => 45.7, lng: () => 0 }, point],
  ['{"lat":45.7,"lng":0}', point],
  ['{"latLng":{"lat":45.7,"lng":0}}', point],
  ['"Via Roma 1"', 'Via Roma 1'],
  ['Via Roma 1', 'Via Roma 1'],
  ['24010', '24010'],
  [{ lat: null, lng: null }, undefined],
  [{ lat: 45.7 }, undefined],
  [{ lat: '', lng: 0 }, undefined],
  [{}, undefined],
  [7, undefined],
])('%j stands for %j', (position, place) => {
  expect(placeOf(position)).toEqual(place);
});

test.each<[unknown, number[]]>([
  [undefined, []],
  [false, []],
  [true, [0, 1, 2, 3]],
  [
    [1, 2],
    [1, 2],
  ],
  [
    [-3, 1000],
    [0, 1, 2, 3],
  ],
  [[0, -2], []],
])('of a path, %j shows %j', (setBounds, shown) => {
  expect(pathInView([0, 1, 2, 3], setBounds)).toEqual(shown);
});
