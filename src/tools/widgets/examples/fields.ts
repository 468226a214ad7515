/*
 * Lists the generic fields without a page around them, each with an id, in states such as wrong,
 * disabled or preset. Two option tables feed the selecting fields, which are preset through the
 * `v` of an option. The last field is pinned near the bottom edge, so its list has little room
 * below it.
 */
import type { Example } from '../example.ts';

const places = [
  'Bergamo',
  'Brescia',
  'Como',
  'Lecco',
  'Lodi',
  'Mantova',
  'Milano',
  'Monza',
  'Pavia',
  'Sondrio',
];
/**
 * Values are positions counted from one: 3 is Como, 5 is Lodi and 9 is Pavia. Inserting a place
 * earlier in the list changes what the presets select.
 */
const list = places.map((n, v) => ({ n, v: v + 1, d: `Province of ${n}` }));
/**
 * These options use words as values, so the preset enduro does not depend on their order.
 */
const rides = [
  { n: 'Trail', v: 'trail', src: 'svg:icon-listsorter' },
  { n: 'Enduro', v: 'enduro', src: 'svg:video-camera', s: 'color: #b00' },
  { n: 'Road', v: 'road', src: 'svg:mic' },
];

/**
 * Named like the style property, so the fields can write it in short form.
 */
const margin = '6px';

/** The generic fields. */
export const fields: Example = {
  elements: [
    { id: 'text', c: 'Input', placeholder: 'Text', s: { margin } },
    { id: 'wrong', c: 'Input', value: 'Taken', errorText: 'Somebody has this name', s: { margin } },
    { id: 'number', c: 'Input', type: 'number', step: 0.5, min: 0, max: 50, value: 12.5, s: { margin } },
    { id: 'secret', c: 'Input', type: 'password', value: '§§§§§§§§', s: { margin } },
    { id: 'select', c: 'Input', type: 'select', list, value: 5, s: { margin } },
    {
      id: 'notes',
      c: 'Input',
      type: 'textarea',
      value: 'Grows\nwith\nits text',
      s: { margin, height: 'auto' },
    },
    { id: 'static', c: 'Input', type: 'static', value: 'Only shows', s: { margin } },
    { id: 'place', c: 'Autocomplete', list, placeholder: 'Place', s: { margin } },
    { id: 'ride', c: 'Autocomplete', list: rides, value: 'enduro', canFilter: false, s: { margin } },
    { id: 'off', c: 'Autocomplete', list, value: 3, disabled: true, s: { margin } },
    {
      id: 'low',
      c: 'Autocomplete',
      list,
      value: 9,
      canFilter: false,
      s: { position: 'absolute', bottom: '40px', left: '20px' },
    },
  ],
};
