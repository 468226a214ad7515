import { publish } from '../../src/server/core/namespace.ts';
import { documentsOf } from '../../src/server/documents/define.ts';
import { Books } from './schema.ts';

/** A book of the shelf. */
export class Book extends documentsOf('DBShelf')(Books, { allowRemoteCall: true }) {}
publish('Data.Book', Book);
