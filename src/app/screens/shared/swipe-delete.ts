import { SwipeElimina } from '../../values/club-lists.ts';

/** The command beside the rows that staff may delete. */
export const swipeDelete = {
  class: 'IonSwipe',
  side: '',
  autoClose: true,
  longPress: false,
  commands: SwipeElimina.getValues(),
} as const;
