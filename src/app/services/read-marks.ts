import type { Waiting } from '../../shared/coroutine.ts';
import type { Session } from '../../server/core/session/session.ts';
import type { Collection } from '../../server/documents/collection.ts';
import type { Bacheca } from '../documents/bacheca.ts';
import type { News } from '../documents/news.ts';
import { CVDB } from '../documents/registry.ts';

/**
 * Tells of each memo of a list whether the member has read it. Only the marks of these memos are loaded: with the years, members
 * have read ever more.
 */
export function* markMemos(app: Session, IDUtente: string, memos: Collection<Bacheca>): Waiting<void> {
  const codes = memos.getLoopCollection().map(({ Codice }) => Codice);
  if (!codes.length) return;
  const marks = yield* CVDB.BachecaLettura.loadCollection(app, { IDUtente, IDBacheca: codes });
  mark(
    memos,
    marks.getLoopCollection().map(({ IDBacheca }) => IDBacheca),
  );
}

/** Tells of each news item of a list whether the member has read it. */
export function* markNews(app: Session, IDUtente: string, news: Collection<News>): Waiting<void> {
  const marks = yield* CVDB.NewsLettura.loadCollection(app, { IDUtente });
  mark(
    news,
    marks.getLoopCollection().map(({ IDNews }) => IDNews),
  );
}

function mark(list: Collection<Bacheca> | Collection<News>, read: readonly string[]): void {
  const codes = new Set(read);
  for (const one of list.getLoopCollection()) one.Letto = codes.has(one.Codice);
}
