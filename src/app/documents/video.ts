import type { Waiting } from '../../shared/coroutine.ts';
import { publish } from '../../server/core/namespace.ts';
import { holds } from '../../server/documents/define.ts';
import type { SaveStep } from '../../server/documents/types.ts';
import { Video as table } from '../schema/board.ts';
import { vlTipoVideo, vltTipoNotifica } from '../values/club-lists.ts';
import { documentOf, fillEmpty } from './club-document.ts';
import { CVDB } from './registry.ts';
import { shownMember } from './shown-members.ts';
import { Utente } from './utente.ts';

/** A link to a video, by one of the members. */
export class Video extends documentOf(table, {
  derived: { DoUtente: holds(() => Utente) },
  order: ['DataInserimento', 'DoUtente'],
}) {
  override onInserting(): void {
    if (!this.inserted) return;
    fillEmpty<Video>(this, { Tipo: vlTipoVideo.Istituzionale, Votazione: false });
    this.DataInserimento = this.app!.locale.now().toDate();
  }
  override *afterLoad(): Waiting<void> {
    const { app, IDUtente } = this;
    if (IDUtente && !app!.runsLocally()) this.DoUtente = (yield* shownMember(app!, IDUtente)) ?? null;
  }
  override *onSave({ phase }: SaveStep): Waiting<void> {
    if (phase !== 'afterSave' || !this.inserted || this.deleted) return;
    yield* CVDB.Utils.createMemo(this.app!, this.IDUtente, vltTipoNotifica.Video, this.Codice);
  }
}
publish('CVDB.Video', Video);
