import type { Evento } from '../documents/evento.ts';

/** Whether a member takes part in an event, or still can; "hidden" where a screen offers neither joining nor leaving. */
export type Join = 'joined' | 'free' | 'hidden';

/** In what the lists of coming events differ. */
export interface ListRules {
  /** From this list nobody joins or leaves an event that is full. */
  fullHidesJoin: boolean;
}

export interface EventRow {
  join: Join;
  /** How many places are left, where there is a limit. */
  places: string;
}

/** What a list shows of an event that members join through the app. */
export function eventRow(
  { PostiDisponibili }: Pick<Evento, 'PostiDisponibili'>,
  participants: number,
  joined: boolean,
  { fullHidesJoin }: ListRules,
): EventRow {
  const join = joined ? 'joined' : 'free';
  if (!PostiDisponibili) return { join, places: '' };
  const left = PostiDisponibili - participants;
  return { join: fullHidesJoin && left <= 0 ? 'hidden' : join, places: `${left} posti disponibili` };
}
