import { publish } from '../../server/core/namespace.ts';
import { flag } from '../../server/database/schema/declare.ts';
import { News as table } from '../schema/board.ts';
import { documentOf } from './club-document.ts';

export class News extends documentOf(table, { derived: { Letto: flag } }) {}
publish('CVDB.News', News);
