import { all, type Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { HandlersOf } from '../../../server/core/ui/definition.ts';
import type { InRow, RowOf } from '../../../server/datamap/ui/definition.ts';
import { CVDB } from '../../documents/registry.ts';
import type { Utente } from '../../documents/utente.ts';
import { loadParticipants } from '../../services/participants.ts';
import type { Routes } from '../routes.ts';
import { clubScreen } from '../screen.ts';
import { openPhoto, photoAddress } from '../shared/open-photo.ts';
import { showPastEvent } from '../shared/past-event.ts';
import { showBike } from './bike-row.ts';
import { tree } from './profilo-pubblico.tree.ts';

/** A member as the others see him: bikes, and the rides behind him. */
export class ProfiloPubblico extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override *onLoad(options?: Routes['ProfiloPubblico']): Waiting<void> {
    const utente = options?.utente;
    if (!utente) return;
    this.dmUtente.document = utente;
    this.cntGiri.visible = false;
    this.btnMappa.visible = false;
    yield* all([this.loadBikes(utente), this.loadRides(utente)]);
  }
  private *loadBikes({ Mtb }: Utente): Waiting<void> {
    yield* Mtb.load();
    this.dmMtb.collection = Mtb;
    this.NessunaMtb.visible = !Mtb.length;
  }
  private *loadRides({ Codice }: Utente): Waiting<void> {
    const events = yield* CVDB.Utente.getCollGiri(this.app, Codice);
    yield* loadParticipants(this.app, events.getLoopCollection());
    this.dmEventi.collection = events;
    this.NessunGiro.visible = !events.length;
    this.btnMappa.visible = this.cntGiri.visible && events.length > 0; // somebody may be there already
  }

  /** What a member keeps private does not even reach the page. */
  componiUtente({ document: member }: Utente): void {
    const isPublic = member.MostraProfilo === true;
    this.Avatar.src = member.getSrcAvatar();
    this.Avatar.opens = photoAddress(this.app, member.Foto);
    this.fldNome.innerText = isPublic ? member.getNomeCompleto() : '';
    this.fldEmail.innerText = isPublic ? member.Email : '';
    this.fldNome.visible = this.fldEmail.visible = isPublic;
  }
  componiMtb(bike: RowOf<ProfiloPubblico['dmMtb']>, row: ProfiloPubblico['tplMTB']): void {
    showBike(this, bike, row.tmbMTB, row.IonLabel);
  }
  componiGiro(
    { document: event }: RowOf<ProfiloPubblico['dmEventi']>,
    row: ProfiloPubblico['tplGiri'],
  ): void {
    showPastEvent(this.app, event, row);
  }

  mostraMtb(): void {
    this.showRides(false);
  }
  mostraGiri(): void {
    this.showRides(true);
  }
  private showRides(on: boolean): void {
    const [active, other] = on ? [this.Tab2, this.Tab1] : [this.Tab1, this.Tab2];
    active.addClass('segment-activated');
    other.removeClass('segment-activated');
    this.cntMTB.visible = !on;
    this.cntGiri.visible = on;
    this.btnMappa.visible = on && this.dmEventi.length > 0;
  }

  *apriFoto(): Waiting<void> {
    const member = this.dmUtente.document;
    if (member) yield* openPhoto(this.app, member.Foto);
  }
  apriMappa(): void {
    this.push('GoogleMapGiri', { collEventi: this.dmEventi.collection });
  }
  apriMtb(_event: unknown, { row }: InRow<ProfiloPubblico['dmMtb']>): void {
    this.push('MtbDettaglio', { mtb: row.document });
  }
  apriGiro(_event: unknown, { row }: InRow<ProfiloPubblico['dmEventi']>): void {
    this.push('EventoDettaglio', { doEv: row.document, storia: true });
  }
}
publish('ProfiloPubblico', ProfiloPubblico);
