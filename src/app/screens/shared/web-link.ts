import type { Waiting } from '../../../shared/coroutine.ts';
import type { Document } from '../../../server/documents/document.ts';
import { webAddress } from '../../rules/web-address.ts';
import type { ClubSession } from '../../session.ts';
import { warning } from '../../popups/dialogs.ts';

const refusal = 'Il link deve iniziare con https:// oppure http://';

/** True when the links that somebody has typed can be opened later. Otherwise the user knows, also beside the fields. */
export function* checkLinks<D extends Document>(
  app: ClubSession,
  doc: D,
  ...columns: (keyof D & string)[]
): Waiting<boolean> {
  const isBad = (column: keyof D): boolean => {
    const link = doc[column] as string | null;
    return Boolean(link?.trim()) && webAddress(link) === undefined;
  };
  for (const column of columns) doc.setError(isBad(column) ? refusal : '', column);
  const isGood = !columns.some(isBad);
  if (!isGood) yield* warning(app, refusal, 'Ok');
  return isGood;
}
