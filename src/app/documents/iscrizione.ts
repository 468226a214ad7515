import { publish } from '../../server/core/namespace.ts';
import { from } from '../../server/documents/define.ts';
import { Iscrizione as table, Utenti } from '../schema/members.ts';
import { documentOf } from './club-document.ts';

/** A member's application for the membership of a year. */
export class Iscrizione extends documentOf(table, { derived: { nickname: from(Utenti, 'NickName') } }) {}
publish('CVDB.Iscrizione', Iscrizione);
