import { publish } from '../../server/core/namespace.ts';
import { Dispositivi as table } from '../schema/members.ts';
import { documentOf } from './club-document.ts';

/** The phone that a member has used last. */
export class Dispositivo extends documentOf(table) {}
publish('CVDB.Dispositivo', Dispositivo);
