import type { Waiting } from '../../../shared/coroutine.ts';
import { webAddress } from '../../rules/web-address.ts';
import type { ClubSession } from '../../session.ts';
import { warning } from './dialogs.ts';

/** True when a link that somebody has typed can be opened later, or when there is none. */
export function* isWebLink(app: ClubSession, link: string | null | undefined): Waiting<boolean> {
  const isGood = !link?.trim() || webAddress(link) !== undefined;
  if (!isGood) yield* warning(app, 'Il link deve iniziare con https:// oppure http://', 'Ok');
  return isGood;
}
