import { publish } from '../../src/server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../src/server/core/ui/definition.ts';
import { screen } from '../../src/server/core/ui/view.ts';
import type { InRow } from '../../src/server/datamap/ui/definition.ts';
import type { Waiting } from '../../src/shared/coroutine.ts';
import { ionRequirements } from '../../src/shared/widgets/requirements.ts';
import { Book } from './book.ts';
import type { ShelfSession } from './session.ts';

const tree = [
  {
    class: 'IonPage',
    children: [
      {
        class: 'IonHeader',
        children: [
          {
            class: 'IonNavBar',
            children: [
              { class: 'IonTitle', innerText: 'Books' },
              {
                class: 'IonButtons',
                children: [
                  {
                    class: 'IonButton',
                    name: 'add',
                    icon: 'add',
                    label: 'New book',
                    iconPosition: 'only',
                    _on: { onClick: 'addBook' },
                  },
                ],
              },
            ],
          },
        ],
      },
      {
        class: 'IonContent',
        children: [
          {
            class: 'IonList',
            children: [
              {
                class: 'IonItem',
                name: 'book',
                type: 'button',
                _on: { onClick: 'openBook' },
                children: [
                  { class: 'IonLabel', name: 'title' },
                  { class: 'IonNote', name: 'author', itemSide: 'right' },
                ],
              },
            ],
          },
        ],
      },
    ],
  },
  {
    class: 'Collection',
    name: 'books',
    of: () => Book,
    template: 'book',
    fills: { title: 'Title', author: 'Author' },
  },
] as const satisfies readonly Definition[];

/** The list of all books. */
export class Shelf extends screen(tree) implements HandlersOf<typeof tree> {
  declare readonly app: ShelfSession;
  static override requirements = ionRequirements;

  override *onLoad(): Waiting<void> {
    yield* this.loadBooks();
  }
  override *onBack(): Waiting<void> {
    yield* this.loadBooks();
  }
  *loadBooks(): Waiting<void> {
    this.books.collection = yield* Book.loadCollection(this.app, {}, { orderBy: 'Title' });
  }

  openBook(_event: unknown, { row }: InRow<Shelf['books']>): void {
    this.app.main.push('BookForm', { book: row.document });
  }
  addBook(): void {
    this.app.main.push('BookForm');
  }
}
publish('Shelf', Shelf);
