import { all, type Waiting } from '../../../shared/coroutine.ts';
import { encodeMarkup } from '../../../shared/markup.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import type { InRow, RowOf } from '../../../server/datamap/ui/definition.ts';
import type { Evento } from '../../documents/evento.ts';
import { CVDB } from '../../documents/registry.ts';
import { Utente } from '../../documents/utente.ts';
import { dayLine } from '../../rules/event-text.ts';
import { addMembers, loadMembers } from '../../services/members.ts';
import { vltStatoEventi } from '../../values/club-lists.ts';
import { formatOf, heading, titleAndDays } from '../events/event-card.ts';
import type { Routes } from '../routes.ts';
import { clubScreen } from '../screen.ts';
import { question, saveFailed, saveOrTell } from '../../popups/dialogs.ts';
import { barButtons, headerButton } from '../shared/editor.ts';
import { newest } from '../shared/newest.ts';
import { column, page, stripStyle } from '../shared/page.ts';

const member = {
  class: 'Container',
  name: 'Template',
  className: 'box-partecipante',
  _on: { onClick: 'spunta' },
  children: [
    { class: 'Image', name: 'Avatar', className: 'user-photo', loading: 'lazy' },
    { class: 'IonText', name: 'Nickname', className: 'font-small text-nowrap margin-0' },
    { class: 'Container', name: 'Status', className: 'user-status' },
  ],
} as const;

const tree = [
  page(
    'IonNavBar',
    'Partecipanti',
    [
      column(
        {
          class: 'IonList',
          name: 'IonList',
          children: [
            {
              class: 'IonItem',
              name: 'IonItem',
              children: [
                {
                  class: 'IonInput',
                  name: 'fldAnnotazione',
                  type: 'textarea',
                  rows: 5,
                  label: 'Nota',
                  labelPosition: 'stacked',
                },
              ],
            },
          ],
        },
        {
          class: 'IonCard',
          name: 'IonCard',
          children: [
            {
              class: 'Image',
              name: 'Image',
              style: stripStyle,
            },
            {
              class: 'IonCardSection',
              name: 'Content',
              type: 'content',
              children: [
                ...titleAndDays,
                {
                  class: 'Container',
                  name: 'cntPartecipanti',
                  children: [
                    heading('TitoloPartecipanti', 'Partecipanti'),
                    {
                      class: 'Container',
                      name: 'partecipantiContainer',
                      className: 'partecipanti-wizard',
                      children: [member],
                    },
                  ],
                },
              ],
            },
          ],
        },
      ),
    ],
    barButtons(headerButton('btnSalva', 'checkmark-circle', 'Conferma', 'conferma')),
  ),
  {
    class: 'Collection',
    name: 'dmUtente',
    of: () => Utente,
    template: 'Template',
    fills: { Nickname: 'NickName' },
    _on: { onRowComposition: 'componiUtente' },
  },
] as const satisfies readonly Definition[];

/** Here staff end an event: with those who came, or by calling it off. */
export class Partecipanti extends clubScreen(tree) implements HandlersOf<typeof tree> {
  declare doEvento: Evento;
  /** The event has taken place; otherwise it is called off. */
  declare bConcludi: boolean;

  override *onLoad({ doEv, tipo }: Routes['Partecipanti']): Waiting<void> {
    this.doEvento = doEv;
    this.bConcludi = tipo === 'concludi';
    this.Title.innerText = doEv.Titolo;
    this.Image.src = CVDB.Utils.getFoto(this.app, doEv.FileFoto);
    this.Image.visible = Boolean(this.Image.src);
    this.Data.innerText = dayLine(doEv, formatOf(this.app));
    this.cntPartecipanti.visible = this.bConcludi;
    if (!this.bConcludi) return;
    this.btnSalva.disabled = true; // without the members nobody would have come
    yield* this.loadMembers();
    this.btnSalva.disabled = false;
  }
  /** Those who have joined stand first, and are ticked already. */
  private *loadMembers(): Waiting<void> {
    const { Partecipanti: rows } = this.doEvento;
    const isNewest = newest(this, 'members');
    const [members] = yield* all([loadMembers(this.app, 'NickName'), rows.reload()]);
    const joined = new Set(rows.getLoopCollection().map(({ IDUtente }) => IDUtente));
    yield* addMembers(members, joined);
    if (!isNewest()) return;
    for (const one of members.getLoopCollection()) one.Partecipa = joined.has(one.Codice);
    members.orderBy = 'Partecipa desc, NickName';
    this.dmUtente.collection = members;
  }

  componiUtente({ document }: RowOf<Partecipanti['dmUtente']>, box: Partecipanti['Template']): void {
    box.Avatar.src = document.getSrcAvatar();
    box.Avatar.alt = document.Partecipa ? 'Presente' : 'Assente';
    if (document.Partecipa) box.removeClass('inactive');
    else box.addClass('inactive');
  }
  spunta(_event: unknown, { row }: InRow<Partecipanti['dmUtente']>): void {
    const { document } = row;
    document.Partecipa = !document.Partecipa;
  }

  *conferma(): Waiting<void> {
    const what = this.bConcludi ? 'Concludi' : 'Annullare';
    if (!(yield* question(this.app, `${what} l'evento <b>${encodeMarkup(this.doEvento.Titolo)}</b> ?`)))
      return;
    yield* this.bConcludi ? this.concludiEvento() : this.annullaEvento();
  }
  /** A note is added when there is one. */
  *concludiEvento(): Waiting<void> {
    const { app, doEvento: event, member: staff } = this;
    if (this.note.trim()) event.Annotazione = this.note;
    let good = false;
    try {
      good = yield* event.setPartecipanti(this.dmUtente.collection);
    } finally {
      if (!good) event.restoreOriginal();
    }
    if (!good) return yield* saveFailed(app);
    yield* event.creaMemoConcludi(staff.Codice);
    this.pop();
  }
  *annullaEvento(): Waiting<void> {
    const { app, doEvento: event, member: staff } = this;
    const { Annullato: Stato } = vltStatoEventi;
    if (!(yield* saveOrTell(app, event, { Stato, Annotazione: this.note }))) return;
    yield* event.creaMemoAnnulla(staff.Codice);
    this.pop();
  }
  private get note(): string {
    return String(this.fldAnnotazione.value ?? '');
  }
}
publish('Partecipanti', Partecipanti);
