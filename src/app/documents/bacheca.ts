import { publish } from '../../server/core/namespace.ts';
import { flag } from '../../server/database/schema/declare.ts';
import { Bacheca as table } from '../schema/board.ts';
import { documentOf } from './club-document.ts';

/** A memo of the notice board. */
export class Bacheca extends documentOf(table, { derived: { Letto: flag } }) {}
publish('CVDB.Bacheca', Bacheca);
