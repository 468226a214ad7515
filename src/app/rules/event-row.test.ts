import { expect, test } from 'vitest';
import { eventRow } from './event-row.ts';

test.each([
  { places: 10, people: 9, joined: false, shown: ['free', '1 posti disponibili'] },
  { places: 10, people: 10, joined: true, shown: ['joined', '0 posti disponibili'] },
  { places: 10, people: 10, joined: true, fullHidesJoin: true, shown: ['hidden', '0 posti disponibili'] },
  { places: 10, people: 12, joined: false, fullHidesJoin: true, shown: ['hidden', '-2 posti disponibili'] },
  { places: null, people: 40, joined: false, fullHidesJoin: true, shown: ['free', ''] },
  { places: 0, people: 3, joined: true, fullHidesJoin: true, shown: ['joined', ''] },
])('$people of $places places are taken (full hides: $fullHidesJoin)', (given) => {
  const { places, people, joined, fullHidesJoin = false, shown } = given;
  const row = eventRow({ PostiDisponibili: places }, people, joined, { fullHidesJoin });
  expect([row.join, row.places]).toEqual(shown);
});
