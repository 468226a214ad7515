import { publish } from '../../server/core/namespace.ts';
import { integer, oneOf, text } from '../../server/database/schema/declare.ts';
import { vlStatoPrenotazione } from '../values/club-lists.ts';
import { documentOf } from './club-document.ts';

/** How many pieces of an item are booked in one size and state. It is computed, never stored. */
export class TotaleTaglia extends documentOf(null, {
  derived: { Taglia: text, Quantita: integer, Stato: text(0, oneOf(vlStatoPrenotazione)) },
}) {}
publish('CVDB.TotaleTaglia', TotaleTaglia);
