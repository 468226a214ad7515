import { publish } from '../../server/core/namespace.ts';
import { NewsLettura as table } from '../schema/board.ts';
import { documentOf } from './club-document.ts';

/** A member has read a news item. */
export class NewsLettura extends documentOf(table) {}
publish('CVDB.NewsLettura', NewsLettura);
