import { publish } from '../../server/core/namespace.ts';
import { BachecaLettura as table } from '../schema/board.ts';
import { documentOf, fillEmpty } from './club-document.ts';

/** A member has read a memo. */
export class BachecaLettura extends documentOf(table) {
  override onInserting(): void {
    if (this.inserted) fillEmpty<BachecaLettura>(this, { DataLettura: this.app!.locale.now().toDate() });
  }
}
publish('CVDB.BachecaLettura', BachecaLettura);
