import { expect, test } from 'vitest';
import { drag, startDrag, type MenuDrag } from './menu-drag.ts';

const pull = (places: [x: number, y: number][]): MenuDrag | undefined => {
  let state: MenuDrag | undefined = startDrag({ x: 0, y: 0 });
  for (const [x, y] of places) state = state && drag(state, { x, y }, 280);
  return state;
};

test.each<[string, [x: number, y: number][], Partial<MenuDrag> | undefined]>([
  ['a tremble moves nothing', [[-10, 0]], { moves: false }],
  [
    'a little is not enough',
    [
      [-11, 0],
      [-41, 0],
    ],
    { moves: true, pulled: 30, closes: false },
  ],
  [
    'more closes the menu',
    [
      [-11, 0],
      [-61, 0],
    ],
    { pulled: 50, closes: true },
  ],
  [
    'unless the finger returns',
    [
      [-11, 0],
      [-66, 0],
      [-61, 0],
    ],
    { pulled: 50, closes: false },
  ],
  [
    'to the right it stays',
    [
      [11, 0],
      [80, 0],
    ],
    { moves: true, pulled: 0, closes: false },
  ],
  [
    'upwards and downwards the finger scrolls',
    [
      [-5, 30],
      [-100, 30],
    ],
    undefined,
  ],
])('%s', (_, places, expected) => {
  if (expected) expect(pull(places)).toMatchObject(expected);
  else expect(pull(places)).toBeUndefined();
});

test('half of a narrow menu is enough', () => {
  const moving = drag(startDrag({ x: 0, y: 0 }), { x: -11, y: 0 }, 60)!;
  expect(drag(moving, { x: -42, y: 0 }, 60)!.closes).toBe(true);
});
