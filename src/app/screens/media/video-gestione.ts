import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import { CVDB } from '../../documents/registry.ts';
import { Utente } from '../../documents/utente.ts';
import { Video } from '../../documents/video.ts';
import { loadMembers } from '../../services/members.ts';
import { emptyFields } from '../../rules/empty-fields.ts';
import { vlTipoVideo } from '../../values/club-lists.ts';
import { clubScreen } from '../screen.ts';
import { allFilled, saveAndLeave } from '../../popups/dialogs.ts';
import { field, labelAbove, saveButton, select } from '../shared/editor.ts';
import { column, page } from '../shared/page.ts';
import { checkLinks } from '../shared/web-link.ts';

const tree = [
  page(
    'IonNavlbar',
    'Nuovo video',
    [
      column({
        class: 'IonList',
        name: 'IonList',
        children: [
          field('Titolo', 'fldTitolo', 'Titolo', {}),
          field('Descrizione', 'fldDescrizione', 'Descrizione', { type: 'textarea' }),
          labelAbove('LabelTipo', 'Tipo Video'),
          select('Tipo', 'fldTipo1', 'Tipo Video', { list: vlTipoVideo.getValues() }),
          field('Anno', 'fldAnno', 'Anno', { type: 'number', min: 0 }),
          field('LinkVideo', 'fldVideo', 'Link Video', { placeholder: 'https://' }),
          labelAbove('LabelUtente', 'Utente'),
          select('Utente', 'fldUtente', 'NickName', { label: 'Utente', canFilter: 'Cerca' }),
          { class: 'IonItem', name: 'Divider5', type: 'divider', color: 'dark' },
          {
            class: 'IonItem',
            name: 'Votazione',
            children: [
              { class: 'IonLabel', name: 'Prenotabile', innerText: 'Votazione' },
              { class: 'IonCheckbox', name: 'fldVotazione', itemSide: 'right' },
            ],
          },
        ],
      }),
    ],
    saveButton,
  ),
  {
    class: 'Collection',
    name: 'dmVideo',
    of: () => Video,
    fills: {
      'fldTitolo.value': 'Titolo',
      'fldDescrizione.value': 'Descrizione',
      'fldTipo1.value': 'Tipo',
      'fldAnno.value': 'Anno',
      'fldVideo.value': 'LInk',
      'fldUtente.value': 'IDUtente',
      'fldVotazione.checked': 'Votazione',
    },
  },
  {
    class: 'Collection',
    name: 'dmUtente',
    of: () => Utente,
    orderBy: 'NickName',
    feeds: { fldUtente: ['Codice', 'cognomeNome_unbound'] }, // nothing else of a member reaches the page
  },
] as const satisfies readonly Definition[];

/** The form for a new video of one of the members. */
export class VideoGestione extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override *onLoad(): Waiting<void> {
    const video = new CVDB.Video(this.app);
    video.inserted = true;
    this.dmVideo.document = video;
    this.dmUtente.collection = yield* loadMembers(this.app, 'NickName');
  }

  *verificaCampi(): Waiting<boolean> {
    const video = this.dmVideo.document!.document;
    const { Titolo, Tipo, Anno, LInk, IDUtente } = video;
    const fields = {
      Titolo: Titolo?.trim(),
      Tipo,
      Anno,
      'Link video': LInk?.trim(),
      Utente: IDUtente,
    };
    return (yield* allFilled(this.app, emptyFields(fields))) && (yield* checkLinks(this.app, video, 'LInk'));
  }
  *salva(): Waiting<void> {
    if (yield* this.verificaCampi()) yield* saveAndLeave(this, this.dmVideo);
  }
}
publish('VideoGestione', VideoGestione);
