import { publish } from '../../server/core/namespace.ts';
import { Log as table } from '../schema/members.ts';
import { documentOf } from './club-document.ts';

export class Log extends documentOf(table) {}
publish('CVDB.Log', Log);
