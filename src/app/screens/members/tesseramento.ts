import { all, type Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { HandlersOf } from '../../../server/core/ui/definition.ts';
import { CVDB } from '../../documents/registry.ts';
import { currentApplication } from '../../services/application.ts';
import { vltStatoIscrizione } from '../../values/club-lists.ts';
import { clubScreen } from '../screen.ts';
import { newest } from '../shared/newest.ts';
import { tree } from './tesseramento.tree.ts';

/** Whether the member belongs to the club this season, and the way there. */
export class Tesseramento extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override *onLoad(): Waiting<void> {
    try {
      yield* this.app.loadSeason();
      yield* all([this.caricaIscrizione(), this.showFee()]);
    } catch (error) {
      this.lblTestoTesseramento.innerText =
        'Non è stato possibile leggere i dati del tesseramento, riprova più tardi.';
      throw error;
    }
  }
  /** The form has closed, with a new application or without. */
  override *onBack(): Waiting<void> {
    yield* this.caricaIscrizione();
  }

  *caricaIscrizione(): Waiting<void> {
    const isNewest = newest(this, 'iscrizione');
    const year = this.app.AnnoIscrizioneAttivo;
    const state = (yield* currentApplication(this.app))?.Stato;
    if (!isNewest()) return;
    this.cntIscrizione.visible = !state;
    this.cntIscrizioneEseguita.visible = Boolean(state);
    this.txtAnnoIscrizione.innerText = year
      ? `Non sei ancora iscritto per l'anno ${year}`
      : 'Le iscrizioni non sono ancora aperte';
    this.txtMaggiorenne.visible = this.cntButtons.visible = Boolean(year);
    const isOpen = state === vltStatoIscrizione.Aperta;
    this.txtIscrizioneEseguito.innerText = isOpen
      ? 'Hai già effettuato la richiesta di iscrizione per questa stagione!'
      : 'Sei già iscritto per questa stagione!';
    this.txtRicordatiFirma.visible = isOpen;
  }
  private *showFee(): Waiting<void> {
    const { app } = this;
    const year = app.AnnoIscrizioneAttivo;
    const fee = yield* CVDB.Parametro.loadByKey(app, { Anno: String(year) });
    if (!fee) return;
    const amount = CVDB.Utils.formatNumber(app, Number(fee.Importo));
    this.lblTestoTesseramento.innerText = `Se hai deciso di partecipare alle nostre iniziative ed attività, apri e compila i moduli sottostanti, per poi firmarli personalmente in una delle nostre aree insieme al pagamento della Quota Associativa di ${amount} Euro (validità Q.A. Anno Solare 1 Gen - 31 Dic ${year}), se non già inclusa nell’attività che hai scelto (esempio di attività con Q.A. inclusa sono Prenotazione Bike Lift, Corso MTB&Salti, Clinic Enduro e altre che avranno specifica nella descrizione attività).`;
  }

  iscriviMaggiorenne(): void {
    this.apply(true);
  }
  iscriviMinorenne(): void {
    this.apply(false);
  }
  private apply(maggiorenne: boolean): void {
    this.push('Iscrizione', { popup: true, modal: true, owner: this.id, maggiorenne });
  }

  *stampaRichiesta(): Waiting<void> {
    yield* this.print('stampaRichiestaAssociazione');
  }
  *stampaLiberatoria(): Waiting<void> {
    yield* this.print('stampaLiberatoria');
  }
  private *print(form: 'stampaRichiestaAssociazione' | 'stampaLiberatoria'): Waiting<void> {
    const application = yield* currentApplication(this.app);
    if (application) yield* CVDB.Utils[form](this.app, application);
  }
}
publish('Tesseramento', Tesseramento);
