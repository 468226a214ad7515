import { publish } from '../../server/core/namespace.ts';
import { TipoAttivita as table } from '../schema/activities.ts';
import { documentOf } from './club-document.ts';

/** A kind of activity to which events belong. */
export class TipoAttivita extends documentOf(table) {}
publish('CVDB.TipoAttivita', TipoAttivita);
