import { publish } from '../../server/core/namespace.ts';
import { flag, real, text } from '../../server/database/schema/declare.ts';
import { reads } from '../../server/documents/define.ts';
import { Utenti } from '../schema/members.ts';
import { documentOf } from './club-document.ts';
import { Mtb } from './mtb.ts';

/** A member of the club. */
export class Utente extends documentOf(Utenti, {
  derived: {
    cognomeNome_unbound: text,
    Partecipa: flag,
    QuotaEvento: real,
    UpNick: reads(text, { expr: 'upper', funct: true, p: [{ expr: 'NickName', from: '' }] }),
    password: text,
  },
  children: { Mtb: () => Mtb },
  unsynchronized: ['Password'],
}) {}
publish('CVDB.Utente', Utente);
