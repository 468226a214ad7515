import type { Waiting } from '../../../shared/coroutine.ts';
import { encodeMarkup } from '../../../shared/markup.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { HandlersOf } from '../../../server/core/ui/definition.ts';
import type { Giro } from '../../documents/giro.ts';
import { CVDB } from '../../documents/registry.ts';
import { isStaff } from '../../rules/staff.ts';
import { webAddress } from '../../rules/web-address.ts';
import { colourIcons, showGrades, showLink } from '../events/event-card.ts';
import { directionsTo } from '../../session/show.ts';
import type { Routes } from '../routes.ts';
import { clubScreen } from '../screen.ts';
import { deleteOrTell, question } from '../../popups/dialogs.ts';
import { openPhoto, photoAddress } from '../shared/open-photo.ts';
import { tree } from './giro-dettaglio.tree.ts';

/** A ride of the catalogue. Whoever has added it, and staff, change and delete it from here. */
export class GiroDettaglio extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override onLoad({ giro }: Partial<Routes['GiroDettaglio']>): void {
    const mayEdit = giro !== undefined && (isStaff(this.app.Utente) || giro.IDUtente === this.member.Codice);
    this.btnEdit.visible = this.btnDelete.visible = mayEdit;
    this.IonCard.visible = giro !== undefined;
    if (giro) this.dmGiro.document = giro;
  }
  /** The ride may have been edited. */
  override onBack(): void {
    this.setDifficolta();
    this.dmGiro.updateElements();
  }

  private get giro(): Giro {
    return this.dmGiro.document!.document;
  }

  componiGiro(): void {
    const { FileFoto, linkWhip } = this.giro;
    const { LatitudineRitrovo, LongitudineRitrovo, LatitudinePartenza, LongitudinePartenza } = this.giro;
    this.cntRitrovo.opens = directionsTo(LatitudineRitrovo, LongitudineRitrovo);
    this.cntPartenza.opens = directionsTo(LatitudinePartenza, LongitudinePartenza);
    this.RitrovoContainer.Maps.visible = Boolean(this.cntRitrovo.opens);
    this.PartenzaContainer.Maps.visible = Boolean(this.cntPartenza.opens);
    if (FileFoto) this.Image.src = CVDB.Utils.getFoto(this.app, FileFoto);
    this.Image.opens = photoAddress(this.app, FileFoto);
    this.Image.visible = Boolean(FileFoto);
    showLink(this.btnLinkWhip, linkWhip);
    this.RowStrava.visible = this.btnLinkWhip.visible;
    this.setDifficolta();
    colourIcons(this, this.giro);
  }
  setDifficolta(): void {
    if (this.dmGiro.document) showGrades(this, this.giro);
  }

  *apriFoto(): Waiting<void> {
    yield* openPhoto(this.app, this.giro.FileFoto);
  }
  *vaiRitrovo(): Waiting<void> {
    yield* this.app.openMaps(this.giro.LatitudineRitrovo, this.giro.LongitudineRitrovo);
  }
  *vaiPartenza(): Waiting<void> {
    yield* this.app.openMaps(this.giro.LatitudinePartenza, this.giro.LongitudinePartenza);
  }
  *apriWhip(): Waiting<void> {
    const address = webAddress(this.giro.linkWhip);
    if (address) yield* this.app.open(address);
  }

  modifica(): void {
    this.push('GiroGestione', { doGiro: this.giro });
  }
  *elimina(): Waiting<void> {
    const { app, giro } = this;
    if (!(yield* question(app, `Eliminare il giro ${encodeMarkup(giro.Titolo)} ?`))) return;
    // Meanwhile the screen goes on showing the ride.
    if (yield* deleteOrTell(app, giro.clone(), 'Non è stato possibile eliminare il giro')) this.pop();
  }
}
publish('GiroDettaglio', GiroDettaglio);
