import { publish } from '../../server/core/namespace.ts';
import { from } from '../../server/documents/define.ts';
import { Iscrizione as table, Utenti } from '../schema/members.ts';
import { vltPresenza } from '../values/club-lists.ts';
import { documentOf } from './club-document.ts';

/** A member's application for the membership of a year. */
export class Iscrizione extends documentOf(table, { derived: { nickname: from(Utenti, 'NickName') } }) {
  override onInserting(): void {
    if (this.inserted) this.Presenza = vltPresenza.NonDefinito;
  }
}
publish('CVDB.Iscrizione', Iscrizione);
