/** How a list is pulled down to ask for new data. */

export type PullState = 'inactive' | 'pulling' | 'ready' | 'refreshing';

export interface Pull {
  state: PullState;
  /** Where the pull counts from; unset while nobody pulls. */
  startY?: number;
  /** The finger has left its place, so its release is no click. */
  hasMoved?: boolean;
}

const threshold = 10;
/** px from which a release asks for new data; the content waits there. */
export const pullMin = 60;
/** px at which the pull ends by itself. */
export const pullMax = pullMin + 90;

export const press = (pull: Pull, y: number, isAtTop: boolean): Pull =>
  pull.state === 'inactive' && isAtTop ? { state: 'inactive', startY: y } : pull;

export interface PullStep {
  pull: Pull;
  /** px by which the content follows the finger. */
  follows?: number;
  /** As if the finger had left. */
  ends?: boolean;
}

export function drag(pull: Pull, y: number): PullStep {
  if (pull.startY === undefined) return { pull };
  let { startY } = pull;
  const hasMoved = pull.hasMoved || Math.abs(y - startY) > threshold;
  if (pull.state === 'inactive') {
    if (y - startY < threshold) return { pull: { ...pull, hasMoved } };
    startY = y - 1; // the content begins where it is
  }
  const distance = y - startY;
  if (distance > pullMax) return { pull: { ...pull, hasMoved }, ends: true };
  const state = distance > pullMin ? 'ready' : 'pulling';
  return { pull: { state, startY, hasMoved }, follows: Math.max(distance, 0) };
}
