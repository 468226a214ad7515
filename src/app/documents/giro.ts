import { publish } from '../../server/core/namespace.ts';
import { Giri as table } from '../schema/activities.ts';
import { documentOf } from './club-document.ts';

/** A ride of the catalogue. */
export class Giro extends documentOf(table) {}
publish('CVDB.Giro', Giro);
