import { publish } from '../../server/core/namespace.ts';
import { Mtb as table } from '../schema/members.ts';
import { documentOf } from './club-document.ts';

/** A member's bike. */
export class Mtb extends documentOf(table) {}
publish('CVDB.Mtb', Mtb);
