import { publish } from '../../server/core/namespace.ts';
import { NewsLettura as table } from '../schema/board.ts';
import { documentOf, fillEmpty } from './club-document.ts';

/** A member has read a news item. */
export class NewsLettura extends documentOf(table) {
  override onInserting(): void {
    if (this.inserted) fillEmpty<NewsLettura>(this, { DataLettura: this.app!.locale.now().toDate() });
  }
}
publish('CVDB.NewsLettura', NewsLettura);
