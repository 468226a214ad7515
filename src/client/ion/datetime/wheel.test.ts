import { expect, test } from 'vitest';
import { move, optionAt, press, release, roll, select, type Step, type Wheel } from './wheel.ts';

const at = (option: number): Wheel => ({
  offset: -option * 40,
  size: 40,
  first: 2,
  last: 20,
  velocity: 0,
  isClick: false,
});

interface Drag {
  from: number;
  /** px and milliseconds of each move; the finger leaves at the last. */
  moves: [y: number, time: number][];
  /** Where the options are drawn before that. */
  drawn?: number;
  stops: number;
}

test.each<[string, Drag]>([
  [
    'a slow drag goes to the nearest option',
    {
      from: 5,
      moves: [
        [-30, 400],
        [-30, 900],
      ],
      drawn: -230,
      stops: 6,
    },
  ],
  [
    'half-way it is the earlier one',
    {
      from: 5,
      moves: [
        [-20, 400],
        [-20, 900],
      ],
      stops: 5,
    },
  ],
  [
    'a flick rolls on',
    {
      from: 5,
      moves: [
        [-20, 20],
        [-50, 50],
      ],
      stops: 19,
    },
  ],
  [
    'and stops at the last option that may be chosen',
    {
      from: 15,
      moves: [
        [-50, 20],
        [-90, 50],
      ],
      stops: 20,
    },
  ],
  ['beyond the first it stretches, and comes back', { from: 2, moves: [[32, 400]], drawn: -64, stops: 2 }],
  ['beyond the last too', { from: 19, moves: [[-72, 400]], drawn: -809, stops: 20 }],
  ['a trembling finger moves nothing', { from: 5, moves: [[2, 90]], stops: 5 }],
])('%s', (_, { from, moves, drawn, stops }) => {
  let wheel = press(at(from), { y: 0, time: 0 });
  let step: Step | undefined;
  for (const [y, time] of moves) {
    step = move(wheel, { y, time })!;
    ({ wheel } = step);
  }
  if (drawn !== undefined) expect(step!.offset).toBe(drawn);
  const [y, time] = moves.at(-1)!;
  step = release(wheel, { y, time })!;
  for (let frames = 0; step.rolls && frames < 1000; frames++) step = roll(step.wheel);
  expect([optionAt(step.offset, 40), Math.abs(step.offset % 40), step.settles]).toEqual([stops, 0, true]);
});

test('a press on a turning wheel stops it, and chooses nothing by itself', () => {
  const turning = { ...at(5), velocity: 12 };
  expect([press(at(5), { y: 0, time: 0 }).isClick, press(turning, { y: 0, time: 0 }).isClick]).toEqual([
    true,
    false,
  ]);
  expect(select(turning, 7, 250).wheel).toMatchObject({ offset: -280, velocity: 0 });
});
