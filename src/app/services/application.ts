import type { Waiting } from '../../shared/coroutine.ts';
import type { Iscrizione } from '../documents/iscrizione.ts';
import { CVDB } from '../documents/registry.ts';
import type { ClubSession } from '../session.ts';

/** The logged-in member's application for the season that is on; of several the last one counts. */
export function* currentApplication(app: ClubSession): Waiting<Iscrizione | null> {
  const { Utente, AnnoIscrizioneAttivo: AnnoIscrizione } = app;
  if (!Utente || !AnnoIscrizione) return null;
  const found = yield* CVDB.Iscrizione.loadCollection(app, { IDUtente: Utente.Codice, AnnoIscrizione });
  return found.getLoopCollection().at(-1) ?? null;
}
