/*
 * Checks the pull gesture as pure state, without a page: each case is a press followed by moves,
 * and looks at the state, the distance or the end that the last move yields.
 */
import { expect, test } from 'vitest';
import { drag, press, type Pull, type PullStep } from './pull.ts';

/** Presses at 100 px and moves by so many px. */
function pull(...by: number[]): PullStep {
  let step: PullStep = { pull: press({ state: 'inactive' }, 100, true) };
  for (const distance of by) step = drag(step.pull, 100 + distance);
  return step;
}

// The move by 10 sets the start to 109, so 69 gives 169 - 109 = 60, not yet above 60, and -40
// gives -49, shown as 0.
test.each([
  ['a tap', [], 'inactive', undefined],
  ['a little move', [9], 'inactive', undefined],
  ['a pull, which begins where the content is', [10], 'pulling', 1],
  ['60 px', [10, 69], 'pulling', 60],
  ['61 px', [10, 70], 'ready', 61],
  ['the way back', [10, 80, 60], 'pulling', 51],
  ['moving above the start', [10, 80, -40], 'pulling', 0],
  ['scrolling up', [-80], 'inactive', undefined],
])('%s', (_, by, state, follows) => {
  const step = pull(...by);
  expect([step.pull.state, step.follows]).toEqual([state, follows]);
});

// 260 - 109 = 151 passes 150 and ends the pull with the state of the move before: 91 was ready, 31
// was not.
test.each([
  ['a pull to the end asks for data', [10, 100, 160], 'ready'],
  ['a jump to the end does not', [10, 40, 160], 'pulling'],
])('%s', (_, by, state) => {
  expect(pull(...by)).toMatchObject({ ends: true, pull: { state } });
});

test('only an idle list at its top is pulled', () => {
  const refreshing: Pull = { state: 'refreshing' };
  expect(drag(press(refreshing, 100, true), 180)).toEqual({ pull: refreshing });
  expect(drag(press({ state: 'inactive' }, 100, false), 180).follows).toBeUndefined();
});
