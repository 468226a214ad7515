import type { Waiting } from '../../../shared/coroutine.ts';
import type { ElementOf } from '../../../server/core/ui/definition.ts';
import type { Evento } from '../../documents/evento.ts';
import type { Utente } from '../../documents/utente.ts';
import type { Join } from '../../rules/event-row.ts';
import { refusals } from '../../rules/refusals.ts';
import type { ClubScreen } from '../screen.ts';
import { notice, question } from '../../popups/dialogs.ts';

/** The button with which a member joins or leaves an event. */
type JoinButton = ElementOf<{ class: 'IonButton' }>;

const looks = {
  joined: { label: 'Partecipo', icon: 'thumbs-up' },
  free: { label: 'Parteciperò', icon: 'checkmark-circle-outline' },
};

export function showJoin(button: JoinButton, join: Join): void {
  button.visible = join !== 'hidden';
  if (join === 'hidden') return;
  Object.assign(button, looks[join]);
  if (join === 'joined') button.addClass('color-green');
  else button.removeClass('color-green');
}

const rowsOf = ({ Partecipanti }: Evento, { Codice }: Utente) =>
  Partecipanti.getLoopCollection().filter(({ IDUtente }) => IDUtente === Codice);

/** Whether the member is among the event's participants, as far as they are loaded. */
export const takesPart = (member: Utente, event: Evento): boolean =>
  rowsOf(event, member).some(({ deleted }) => !deleted);

/**
 * A tap on the button. Joining goes on in a screen of its own. Leaving asks first; `show` then brings the screen up to
 * date, and is told whether the member has left.
 */
export function* joinOrLeave(
  screen: ClubScreen,
  event: Evento,
  show: (hasLeft: boolean) => Waiting<void>,
): Waiting<void> {
  const { app, member } = screen;
  if (!takesPart(member, event)) {
    if (event.Aperto) screen.push('EventoPartecipa', { doEv: event, partecipa: true });
    else yield* notice(app, refusals.closedEvent, 'Ok');
    return;
  }
  if (!(yield* question(app, 'Vuoi rimuovere la partecipazione?'))) return;
  const rows = rowsOf(event, member);
  const hasLeft = yield* member.esciEvento(event);
  if (!hasLeft) for (const row of rows) row.deleted = false;
  yield* show(hasLeft);
  if (!hasLeft) yield* notice(app, 'Si è verificato un errore', 'Ok');
}
