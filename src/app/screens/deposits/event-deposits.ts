import type { Waiting } from '../../../shared/coroutine.ts';
import type { Session } from '../../../server/core/session/session.ts';
import type { Collection } from '../../../server/documents/collection.ts';
import type { Acconto } from '../../documents/acconto.ts';
import type { Evento } from '../../documents/evento.ts';
import { CVDB } from '../../documents/registry.ts';

/** What members have paid in advance for an event, the newest last. */
export const loadDeposits = (app: Session, { Codice }: Evento): Waiting<Collection<Acconto>> =>
  CVDB.Acconto.loadCollection(app, { IDEvento: Codice }, { orderBy: 'DataOra' });

/** To the cent: sums of binary fractions are not what one pays. */
export function totalOf(deposits: Collection<Acconto>): number {
  const total = deposits.getLoopCollection().reduce((sum, { Importo }) => sum + (Importo ?? 0), 0);
  return Math.round(total * 100) / 100;
}
