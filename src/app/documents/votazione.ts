import { publish } from '../../server/core/namespace.ts';
import { Votazione as table } from '../schema/board.ts';
import { documentOf, fillEmpty } from './club-document.ts';

/** A member's vote for a video. */
export class Votazione extends documentOf(table) {
  override onInserting(): void {
    if (!this.inserted) return;
    const now = this.app!.locale.now();
    this.DataOra = now.toDate();
    fillEmpty<Votazione>(this, { Anno: now.year() });
  }
}
publish('CVDB.Votazione', Votazione);
