import { publish } from '../../server/core/namespace.ts';
import { Merchandising as table } from '../schema/shop.ts';
import { documentOf } from './club-document.ts';

/** Something that the club sells. */
export class Merchandising extends documentOf(table) {}
publish('CVDB.Merchandising', Merchandising);
