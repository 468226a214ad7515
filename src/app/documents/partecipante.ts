import { publish } from '../../server/core/namespace.ts';
import { flag, text } from '../../server/database/schema/declare.ts';
import { Partecipanti as table } from '../schema/activities.ts';
import { documentOf } from './club-document.ts';

/** A member who takes part in an event, or in its after-ride meal. */
export class Partecipante extends documentOf(table, { derived: { Avatar: text, creaMemo: flag } }) {}
publish('CVDB.Partecipante', Partecipante);
