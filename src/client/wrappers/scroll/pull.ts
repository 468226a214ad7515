/** The header that shows when a list is pulled down, and the refresh that this starts. Pure. */

/** The last one: the data have come while the list was still pulled, so the header goes as soon as the list is back. */
export type Pull = 'hidden' | 'shown' | 'refreshing' | 'hidingOnReturn';

/** How the list stands with each of its movements. */
export interface PullMove {
  /** px by which it is pulled beyond its top. */
  y: number;
  /** It moves away from its top, as under a finger that pulls. */
  isPulled: boolean;
  /** It goes back to its place by itself. */
  isReturning: boolean;
  hasRows: boolean;
  revealOffset: number;
  refreshOffset: number;
}

/** Coming to "refreshing" asks for new data. */
export function move(pull: Pull, at: PullMove): Pull {
  const { y, isPulled, revealOffset } = at;
  const isRefreshing = pull === 'refreshing' || pull === 'hidingOnReturn';
  if (y > at.refreshOffset && isPulled && !isRefreshing) return 'refreshing';
  if (y > revealOffset && isPulled && !at.isReturning) return isRefreshing ? pull : 'shown';
  if (!isRefreshing) return y < revealOffset ? 'hidden' : pull;
  const isBack = y <= 0 || (y < revealOffset && at.isReturning);
  return pull === 'hidingOnReturn' && (isBack || !at.hasRows) ? 'hidden' : pull;
}

/** The data have come. A list under the finger keeps its header until it returns. */
export const end = (pull: Pull, y: number): Pull =>
  y > 0 && (pull === 'refreshing' || pull === 'hidingOnReturn') ? 'hidingOnReturn' : 'hidden';
