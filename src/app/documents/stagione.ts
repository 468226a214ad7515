import { publish } from '../../server/core/namespace.ts';
import { Stagione as table } from '../schema/members.ts';
import { documentOf } from './club-document.ts';

/** A season of the club. One is active: its year is that of the membership. */
export class Stagione extends documentOf(table) {}
publish('CVDB.Stagione', Stagione);
