import type { Waiting } from '../../../shared/coroutine.ts';
import { encodeMarkup } from '../../../shared/markup.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import { News } from '../../documents/news.ts';
import { isStaff } from '../../rules/staff.ts';
import { webAddress } from '../../rules/web-address.ts';
import type { Routes } from '../routes.ts';
import { clubScreen } from '../screen.ts';
import { deleteOrTell, question } from '../../popups/dialogs.ts';
import { barButtons, headerButton } from '../shared/editor.ts';
import { column, page } from '../shared/page.ts';

const tree = [
  page(
    'IonNavBar',
    'Dettaglio news',
    [
      column({
        class: 'IonCard',
        name: 'IonCard',
        children: [
          {
            class: 'IonCardSection',
            name: 'Content',
            type: 'content',
            children: [
              {
                class: 'IonText',
                name: 'Title',
                type: 'h2',
                className: 'font-bold font-large margin-bottom-10',
              },
              {
                class: 'IonText',
                name: 'Descrizione',
                type: 'p',
                style: { whiteSpace: 'pre-line', overflowWrap: 'anywhere' },
                _on: { onClick: 'apriLink' },
              },
            ],
          },
        ],
      }),
    ],
    barButtons(
      headerButton('btnEdit', 'create', 'Modifica', 'modifica'),
      headerButton('btnDelete', 'trash', 'Elimina', 'elimina'),
    ),
  ),
  {
    class: 'Collection',
    name: 'dmNews',
    of: () => News,
    fills: { Title: 'Titolo', 'Descrizione.innerHTML': 'Descrizione' },
    _on: { onRowComposition: 'componiNews' },
  },
] as const satisfies readonly Definition[];

/** One news item. Its author and staff may change or delete it. */
export class NewsDettaglio extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override onLoad(options?: Partial<Routes['NewsDettaglio']>): void {
    const news = options?.news;
    if (news) this.dmNews.document = news;
    const isAuthor = news?.IDUtente === this.member.Codice;
    this.btnEdit.visible = this.btnDelete.visible = Boolean(news) && (isAuthor || isStaff(this.app.Utente));
  }
  /** The news may have been edited. */
  override onBack(): void {
    this.dmNews.updateElements();
  }
  componiNews({ document: { link } }: News): void {
    this.Descrizione.opens = webAddress(link) ?? '';
  }
  private get news(): News {
    return this.dmNews.document!.document;
  }

  *apriLink(): Waiting<void> {
    const address = webAddress(this.dmNews.document?.link);
    if (address) yield* this.app.open(address);
  }
  modifica(): void {
    this.push('NewsGestione', { news: this.news });
  }
  *elimina(): Waiting<void> {
    const { app } = this;
    const news = this.news.clone(); // what is deleted leaves the card at once
    if (!(yield* question(app, `Eliminare la news ${encodeMarkup(news.Titolo)} ?`))) return;
    if (yield* deleteOrTell(app, news, 'Non è stato possibile eliminare la news')) this.pop();
  }
}
publish('NewsDettaglio', NewsDettaglio);
