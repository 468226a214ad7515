import { all, type Waiting } from '../../shared/coroutine.ts';
import { publish } from '../../server/core/namespace.ts';
import { text } from '../../server/database/schema/declare.ts';
import { Acconti as table } from '../schema/activities.ts';
import { documentOf } from './club-document.ts';
import { shownMember } from './shown-members.ts';

/** What a member has paid in advance for an event. */
export class Acconto extends documentOf(table, { derived: { nickUtente: text, nickAdmin: text } }) {
  override onInserting(): void {
    if (this.inserted) this.DataOra = this.app!.locale.now().toDate();
  }
  override *afterLoad(): Waiting<void> {
    if (!this.IDUtente) return;
    const [payer, recorder] = yield* all([
      shownMember(this.app!, this.IDUtente),
      shownMember(this.app!, this.IDAdmin),
    ]);
    if (payer) this.nickUtente = payer.NickName;
    if (recorder) this.nickAdmin = recorder.NickName;
  }
}
publish('CVDB.Acconto', Acconto);
