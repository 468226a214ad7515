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

/** The connections of a session's first client, the newest last. Tabs of one browser may share it, and any of them may close. */
const own = new WeakMap<Session, readonly (string | null)[]>();
const remembered = 3;

export const setOwner = (session: Session): void =>
  void own.set(session, [...(own.get(session) ?? []), session.cid].slice(-remembered));

/** Runs something whose commands are for one client alone, or without one for all. */
export function addressing(session: Session, cid: string | null, work: () => void): void {
  const { CIDR, CIDE } = session;
  session.CIDR = cid;
  session.CIDE = cid === null ? null : true;
  try {
    work();
  } finally {
    session.CIDR = CIDR;
    session.CIDE = CIDE;
  }
}

/** Runs something whose commands no guest may hear. */
export function toOwner(session: Session, work: () => void): void {
  for (const cid of own.get(session) ?? [null]) addressing(session, cid, work);
}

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
