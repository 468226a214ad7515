import { publish } from '../../server/core/namespace.ts';
import { BachecaLettura as table } from '../schema/board.ts';
import { documentOf } from './club-document.ts';

/** A member has read a memo. */
export class BachecaLettura extends documentOf(table) {}
publish('CVDB.BachecaLettura', BachecaLettura);
