import { publish } from '../../server/core/namespace.ts';
import { integer, text } from '../../server/database/schema/declare.ts';
import { Eventi as table } from '../schema/activities.ts';
import { vltTipoPartecipante } from '../values/club-lists.ts';
import { documentOf } from './club-document.ts';
import { Partecipante } from './partecipante.ts';

/** A ride or a meeting of the club. */
export class Evento extends documentOf(table, {
  derived: { NomeCompleto: text, NumeroTT: integer, Nickname: text },
  children: {
    Partecipanti: { of: () => Partecipante, where: { Tipo: vltTipoPartecipante.Evento } },
    ParTerzoTempo: { of: () => Partecipante, where: { Tipo: vltTipoPartecipante.TerzoTempo } },
  },
}) {}
publish('CVDB.Evento', Evento);
