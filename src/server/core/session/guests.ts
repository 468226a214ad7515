import type { PropertyChange } from '../../../shared/wire/ui-event.ts';
import type { Session } from './session.ts';

/** The first client has published the id under which the guests call it. */
export function chgProp(session: Session, change: PropertyChange): void {
  if (change?.name !== 'ownerPeerId') return;
  session.ownerPeerId = String(change.value);
  session.sendCommands([{ id: 'callOwner', cnt: session.ownerPeerId }]);
}

export function closeAllGuests(session: Session): void {
  session.multiClient = session.ownerPeerId = undefined;
  session.sendCommands([{ id: 'closeGuest' }]);
}

export function onDisconnectingGuest(session: Session): void {
  if (!session.multiClient || --session.multiClient) return;
  session.multiClient = session.ownerPeerId = undefined;
  session.sendCommands([{ id: 'closeOwnerRtc' }]);
}
