import type { PropertyChange } from '../../../shared/wire/ui-event.ts';
import type { Session } from './session.ts';

/** The roles of the clients that have joined a session, by their ids. Its first client has none. */
const roles = new WeakMap<Session, Map<string, string>>();

/** Gives the client whose request is handled its role. */
export function setRole(session: Session, role: string): void {
  const known = roles.get(session) ?? new Map<string, string>();
  roles.set(session, known.set(session.cid ?? '', role));
}

export const roleOf = (session: Session): string | undefined => roles.get(session)?.get(session.cid ?? '');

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
