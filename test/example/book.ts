import { publish } from '../../src/server/core/namespace.ts';
import { documentsOf } from '../../src/server/documents/define.ts';
import { Books } from './schema.ts';

/** A book of the shelf. */
export class Book extends documentsOf('DBShelf')(Books, { allowRemoteCall: true }) {
  override onValidate(): void {
    if ((this.Year ?? 0) > this.app!.locale.now().year())
      this.setError('This year is still to come', Book.Year);
  }
}
publish('Data.Book', Book);
