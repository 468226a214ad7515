import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import { News } from '../../documents/news.ts';
import { CVDB } from '../../documents/registry.ts';
import { emptyFields } from '../../rules/empty-fields.ts';
import { memoTypes, plainText } from '../../rules/memo-types.ts';
import { isStaff } from '../../rules/staff.ts';
import { vltTipoNotifica } from '../../values/club-lists.ts';
import type { Routes } from '../routes.ts';
import { clubScreen } from '../screen.ts';
import { allFilled, saveAndLeave, undoAndLeave } from '../../popups/dialogs.ts';
import { editor, field, heading, toggle } from '../shared/editor.ts';
import { checkLinks } from '../shared/web-link.ts';
import { column } from '../shared/page.ts';

const tree = [
  editor('IonNavlbar', 'News', [
    column({
      class: 'IonList',
      name: 'IonListDatiGenerali',
      children: [
        field('Titolo', 'fldTitolo', 'Titolo', {}),
        field('Descrizione', 'fldDescrizione', 'Descrizione', { type: 'textarea', rows: 11 }),
        field('Link', 'fldTitolo', 'Link', { placeholder: 'https://' }),
        {
          class: 'IonList',
          name: 'IonListNotifica',
          children: [
            heading('DividerNotifica', 'NOTIFICA'),
            toggle('Notifica', 'Invia Notifica', 'IonToggleNotif', { _on: { onChange: 'cambiaNotifica' } }),
            {
              class: 'Container',
              name: 'cntNotifica',
              visible: false,
              children: [
                field('NomeNotifica', 'fldNotifica', 'Testo notifica', { type: 'textarea', disabled: true }),
              ],
            },
          ],
        },
      ],
    }),
  ]),
  {
    class: 'Collection',
    name: 'dmNews',
    of: () => News,
    fills: { 'fldDescrizione.value': 'Descrizione', 'IonToggleNotif.checked': 'InviaNotifica' },
    _on: { onRowComposition: 'componi' },
  },
] as const satisfies readonly Definition[];

/** The form on which staff write news. */
export class NewsGestione extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override onLoad(options?: Routes['NewsGestione']): void {
    this.btnSalva.visible = isStaff(this.app.Utente);
    // Two fields have one name.
    const { Titolo, link } = this.dmNews.schema!.columns;
    Titolo!.addElement(this.Titolo.fldTitolo, 'value');
    link!.addElement(this.Link.fldTitolo, 'value');
    this.dmNews.document = options?.news ?? this.newNews();
  }
  private newNews(): News {
    const news = new CVDB.News(this.app);
    news.inserted = true;
    news.IDUtente = this.member.Codice;
    return news;
  }
  private get news(): News {
    return this.dmNews.document!.document;
  }

  /** Shows what members will read on their phones. */
  componi({ document: { inserted, Titolo: title } }: News): void {
    const push = plainText(memoTypes[vltTipoNotifica.News].text({ nick: this.member.NickName, title }));
    this.fldNotifica.value = inserted ? push : 'Una news già pubblicata non viene notificata di nuovo.';
  }
  cambiaNotifica(): void {
    this.cntNotifica.visible = this.IonToggleNotif.checked;
  }

  *verificaCampi(): Waiting<boolean> {
    const { Titolo, Descrizione } = this.news;
    if (!(yield* allFilled(this.app, emptyFields({ Titolo, Descrizione })))) return false;
    return yield* checkLinks(this.app, this.news, 'link');
  }
  *salva(): Waiting<void> {
    if (yield* this.verificaCampi()) yield* saveAndLeave(this, this.dmNews);
  }
  annullaModifiche(): void {
    undoAndLeave(this, this.news);
  }
}
publish('NewsGestione', NewsGestione);
