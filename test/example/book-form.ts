import { publish } from '../../src/server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../src/server/core/ui/definition.ts';
import { screen } from '../../src/server/core/ui/view.ts';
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
          { class: 'IonNavBar', backButton: true, children: [{ class: 'IonTitle', innerText: 'Book' }] },
        ],
      },
      {
        class: 'IonContent',
        children: [
          {
            class: 'IonList',
            children: [
              { class: 'IonItem', children: [{ class: 'IonInput', name: 'title', label: 'Title' }] },
              { class: 'IonItem', children: [{ class: 'IonInput', name: 'author', label: 'Author' }] },
              {
                class: 'IonItem',
                children: [{ class: 'IonInput', name: 'year', label: 'Year', type: 'number' }],
              },
              {
                class: 'IonItem',
                children: [
                  { class: 'IonLabel', innerText: 'Read' },
                  { class: 'IonToggle', name: 'isRead' },
                ],
              },
            ],
          },
          { class: 'IonButton', name: 'save', label: 'Save', block: true, _on: { onClick: 'saveBook' } },
          {
            class: 'IonButton',
            name: 'remove',
            label: 'Delete',
            color: 'danger',
            block: true,
            _on: { onClick: 'deleteBook' },
          },
        ],
      },
    ],
  },
  {
    class: 'Collection',
    name: 'shown',
    of: () => Book,
    fills: { title: 'Title', author: 'Author', year: 'Year', isRead: 'IsRead' },
  },
] as const satisfies readonly Definition[];

/** One book, new or not. What is typed goes into the document by itself. */
export class BookForm extends screen(tree) implements HandlersOf<typeof tree> {
  declare readonly app: ShelfSession;
  static override requirements = ionRequirements;

  declare book: Book;

  override onLoad(options?: { book?: Book }): void {
    this.book = options?.book ?? this.newBook();
    this.shown.document = this.book;
    this.remove.visible = !this.book.inserted;
  }
  private newBook(): Book {
    const book = new Book(this.app);
    book.inserted = true;
    return book;
  }
  *saveBook(): Waiting<void> {
    yield* this.store(this.book);
  }
  *deleteBook(): Waiting<void> {
    if (!(yield* this.app.confirm('Delete this book?'))) return;
    const gone = this.book.clone(); // the form keeps the book when it can't be deleted
    gone.deleted = true;
    yield* this.store(gone);
  }
  /** Fields show what is wrong with them, too; but not everything has a field here. */
  *store(book: Book): Waiting<void> {
    if (yield* book.save()) this.app.main.pop();
    else this.app.alert(book.getErrors().join('\n'));
  }
}
publish('BookForm', BookForm);
