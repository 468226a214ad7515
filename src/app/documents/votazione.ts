import { publish } from '../../server/core/namespace.ts';
import { Votazione as table } from '../schema/board.ts';
import { documentOf } from './club-document.ts';

/** A member's vote for a video. */
export class Votazione extends documentOf(table) {}
publish('CVDB.Votazione', Votazione);
