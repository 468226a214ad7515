import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { HandlersOf } from '../../../server/core/ui/definition.ts';
import type { RemElem } from '../../../server/core/ui/rem-elem.ts';
import type { View } from '../../../server/core/ui/view.ts';
import type { InRow, RowOf } from '../../../server/datamap/ui/definition.ts';
import { CVDB } from '../../documents/registry.ts';
import type { Video as VideoLink } from '../../documents/video.ts';
import { resources } from '../../resources.ts';
import { refusals } from '../../rules/refusals.ts';
import { thanksForVote } from '../../rules/votes.ts';
import { webAddress } from '../../rules/web-address.ts';
import { vlTipoVideo } from '../../values/club-lists.ts';
import { clubScreen } from '../screen.ts';
import { notice } from '../../popups/dialogs.ts';
import { newest } from '../shared/newest.ts';
import type { VideoFilter } from './modal-filtro-video.ts';
import { tree } from './video.tree.ts';

/** More than a club's year brings. Whoever stores as many keeps nobody from those that come later. */
const mostVideos = 1000;

/** The members' videos of a year, by kind, and the votes for them. */
export class Video extends clubScreen(tree) implements HandlersOf<typeof tree> {
  // What the list asks for; null stands for anything.
  declare fTipoVideo: string | null;
  declare fAnno: string;
  declare fIDUtente: string | null;
  declare fVotazione: boolean;

  override *onLoad(): Waiting<void> {
    this.fTipoVideo = vlTipoVideo.Istituzionale;
    this.fAnno = '';
    this.fIDUtente = null;
    this.fVotazione = false;
    yield* this.caricaVideo();
  }
  /** There may be a new video, or another choice of them. Who only goes back from the filter has made none. */
  override *onBack(_closed: View, info?: Partial<VideoFilter>): Waiting<void> {
    if (info?.anno !== undefined) {
      this.fIDUtente = info.autore?.trim() || null;
      this.fAnno = info.anno ?? '';
    }
    yield* this.caricaVideo();
  }

  /** Loads the list anew; what is not said stays as it was. */
  *caricaVideo(
    tipo?: string | null,
    votazione?: boolean | null,
    anno?: string | null,
    utente?: string | null,
  ): Waiting<void> {
    this.fTipoVideo = tipo || this.fTipoVideo;
    this.fIDUtente = utente || this.fIDUtente;
    this.fAnno = anno || this.fAnno || this.app.locale.today().format('YYYY');
    this.fVotazione = votazione ?? this.fVotazione;
    if (this.fVotazione) this.fTipoVideo = null;
    const isNewest = newest(this, 'video');
    const example = {
      Anno: /^\s*\d{4}\s*$/.test(this.fAnno) ? Number(this.fAnno) : 0, // no video is of what is no year
      ...(this.fTipoVideo ? { Tipo: this.fTipoVideo } : {}),
      ...(this.fIDUtente ? { IDUtente: this.fIDUtente } : {}),
      ...(this.fVotazione ? { Votazione: true } : {}),
    };
    const latest = { orderBy: 'DataInserimento desc', maxRows: mostVideos };
    const videos = yield* CVDB.Video.loadCollection(this.app, example, latest);
    if (!isNewest()) return;
    this.InfoText.visible = this.fVotazione;
    this.dmVideo.collection = videos;
    this.NessunVideo.visible = !videos.length;
  }
  *cambiaTipo(_event: unknown, tab: RemElem): Waiting<void> {
    for (const button of [this.Tab1, this.Tab2, this.Tab3]) {
      if (button === tab) button.addClass('segment-activated');
      else button.removeClass('segment-activated');
    }
    if (tab === this.Tab3) yield* this.caricaVideo(null, true);
    else yield* this.caricaVideo(tab === this.Tab1 ? vlTipoVideo.Istituzionale : vlTipoVideo.Altro, false);
  }

  // ---- A video ----

  componi({ document: video }: RowOf<Video['dmVideo']>, card: Video['TemplateVideo']): void {
    const { IonItem, DescrizioneVideo } = card.IonCardSection.IonList;
    const { DoUtente: author, Descrizione, Votazione } = video;
    IonItem.AvatarVideo.src = author?.getSrcAvatar() ?? resources.Avatar;
    IonItem.IonLabel.opens = webAddress(video.LInk) ?? '';
    IonItem.IonLabel.NomeAutore.innerText = author ? `Inviato da ${author.NickName}` : '';
    IonItem.btnVota.visible = Votazione === true;
    IonItem.btnEspandi.visible = DescrizioneVideo.visible = Boolean(Descrizione);
  }
  *guarda(_event: unknown, { row }: InRow<Video['dmVideo']>): Waiting<void> {
    const address = webAddress(row.document.LInk);
    if (address) yield* this.app.open(address, '_system');
  }
  espandi(_event: unknown, button: Video['btnEspandi'] & InRow<Video['dmVideo']>): void {
    const { DescrizioneVideo } = (button.row.element as Video['TemplateVideo']).IonCardSection.IonList;
    const isFolded = DescrizioneVideo.containsClass('text-nowrap');
    if (isFolded) DescrizioneVideo.removeClass('text-nowrap');
    else DescrizioneVideo.addClass('text-nowrap');
    button.icon = isFolded ? 'arrow-dropup-circle' : 'arrow-dropdown-circle';
  }

  // ---- Votes ----

  *vota(_event: unknown, { row }: InRow<Video['dmVideo']>): Waiting<void> {
    yield* this.votaVideo(row.document);
  }
  *votaVideo({ Codice: video }: VideoLink): Waiting<void> {
    const { app, member } = this;
    const own = { IDUtente: member.Codice, Anno: app.locale.today().year() };
    const given = yield* CVDB.Votazione.loadCollection(app, own);
    const left = app.NumVoti - given.length;
    if (left <= 0) {
      yield* notice(app, refusals.noVotesLeft);
      return;
    }
    const counts = yield* CVDB.Utils.creaVotazione(app, video, member.Codice);
    yield* notice(app, counts ? thanksForVote(left - 1) : 'Si è verificato un errore');
  }

  nuovoVideo(): void {
    this.push('VideoGestione');
  }
  cerca(): void {
    const { fIDUtente: utente, fAnno: anno } = this;
    this.push('ModalFiltroVideo', { popup: true, modal: true, anno, ...(utente ? { utente } : {}) });
  }
}
publish('Video', Video);
