import { SwipeElimina, vlRuolo } from '../../values/club-lists.ts';
import type { ClubScreen } from '../screen.ts';

/** The command beside the rows that staff may delete. */
export const swipeDelete = {
  class: 'IonSwipe',
  side: '',
  autoClose: true,
  longPress: false,
  commands: SwipeElimina.getValues(),
} as const;

export const isStaff = ({ member }: ClubScreen): boolean => member.Ruolo === vlRuolo.Amministratore;
