import { publish } from '../../server/core/namespace.ts';
import { Parametro as table } from '../schema/members.ts';
import { documentOf } from './club-document.ts';

/** What changes from year to year, such as the fee. */
export class Parametro extends documentOf(table) {}
publish('CVDB.Parametro', Parametro);
