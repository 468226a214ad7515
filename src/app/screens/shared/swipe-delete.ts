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

/** Nobody is, once the member has logged out: screens go on for a moment. */
export const isStaff = ({ app }: ClubScreen): boolean => app.Utente?.Ruolo === vlRuolo.Amministratore;
