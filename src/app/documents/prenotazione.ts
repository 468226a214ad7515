import { publish } from '../../server/core/namespace.ts';
import { flag, text } from '../../server/database/schema/declare.ts';
import { Prenotazione as table } from '../schema/shop.ts';
import { documentOf } from './club-document.ts';

/** A member's booking of something that the club sells. */
export class Prenotazione extends documentOf(table, {
  derived: { NomeCognome: text, NickName: text, Selected: flag },
}) {}
publish('CVDB.Prenotazione', Prenotazione);
