import { publish } from '../../server/core/namespace.ts';
import { text } from '../../server/database/schema/declare.ts';
import { Acconti as table } from '../schema/activities.ts';
import { documentOf } from './club-document.ts';

/** What a member has paid in advance for an event. */
export class Acconto extends documentOf(table, { derived: { nickUtente: text, nickAdmin: text } }) {}
publish('CVDB.Acconto', Acconto);
