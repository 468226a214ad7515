import { all, type Waiting } from '../../../shared/coroutine.ts';
import { encodeMarkup } from '../../../shared/markup.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import { PagingModes } from '../../../server/datamap/paging.ts';
import type { InRow, RowOf } from '../../../server/datamap/ui/definition.ts';
import type { Collection } from '../../../server/documents/collection.ts';
import { CVDB } from '../../documents/registry.ts';
import { Utente } from '../../documents/utente.ts';
import type { Routes } from '../routes.ts';
import { clubScreen } from '../screen.ts';
import { newest } from '../shared/newest.ts';
import { columnWidth, page } from '../shared/page.ts';

const tree = [
  page('IonNavBar', 'Bikers', [
    {
      class: 'Container',
      name: 'bikersContainer',
      className: 'partecipanti-wizard',
      style: { ...columnWidth, padding: '4px' },
      children: [
        {
          class: 'Container',
          name: 'Template',
          className: 'box-partecipante',
          style: {
            flex: '0 0 calc(33.33% - 8px)',
            minWidth: '0',
            margin: '4px',
            borderRadius: '8px',
          },
          _on: { onClick: 'apri' },
          children: [
            { class: 'Image', name: 'Avatar', className: 'user-photo' },
            {
              class: 'IonText',
              name: 'Nickname',
              className: 'text-nowrap color-dark font-small font-weight-600 margin-0',
            },
          ],
        },
      ],
    },
  ]),
  {
    class: 'Collection',
    name: 'dmUtente',
    of: () => Utente,
    orderBy: 'UpNick',
    pageSize: 21,
    dataPagingMode: PagingModes.offset,
    dataPageSize: 42,
    template: 'Template',
    fills: { Nickname: 'NickName' },
    _on: { onRowComposition: 'componi' },
  },
] as const satisfies readonly Definition[];

/** The club's members, or some of them. */
export class Bikers extends clubScreen(tree) implements HandlersOf<typeof tree> {
  /** Staff choose here to whom they hand over something. */
  declare consegna: boolean;
  declare notes: Routes['Bikers']['notes'];

  override *onLoad(options?: Routes['Bikers']): Waiting<void> {
    const { app, dmUtente } = this;
    const { coll, consegna = false, notes } = options ?? {};
    Object.assign(this, { consegna, notes });
    if (coll) this.showOnly(coll);
    else {
      const [, count] = yield* all([dmUtente.reload(), CVDB.Utente.getNumUtenti(app)]);
      this.showCount(count);
    }
  }
  /** Whoever has been handed everything leaves the list. */
  override *onBack(): Waiting<void> {
    if (!this.consegna) return;
    const isNewest = newest(this, 'receivers');
    const receivers = yield* CVDB.Utente.getBikersConsegna(this.app);
    if (isNewest()) this.showOnly(receivers);
  }
  private showOnly(members: Collection<Utente>): void {
    // Not every query brings what the list is sorted by.
    for (const member of members.getLoopCollection()) member.setProp('UpNick', member.NickName.toUpperCase());
    this.dmUtente.dataPagingMode = PagingModes.none;
    this.dmUtente.collection = members;
    this.showCount(members.length);
  }
  private showCount(count: number): void {
    this.IonTitle.innerText = `Bikers (${count})`;
  }

  componi({ document: member }: RowOf<Bikers['dmUtente']>, box: Bikers['Template']): void {
    box.Avatar.src = member.getSrcAvatar();
    box.style['backgroundColor'] = member.Codice === this.member.Codice ? '#FFC708' : '#fff';
    const note = this.notes?.get(member.Codice);
    if (!note) return;
    box.Nickname.removeClass('text-nowrap');
    box.Nickname.innerHTML = [member.NickName, note].map(encodeMarkup).join('<br>');
  }
  apri(_event: unknown, { row }: InRow<Bikers['dmUtente']>): void {
    if (this.consegna) this.push('Consegna', { biker: row.document.Codice });
    else this.push('ProfiloPubblico', { utente: row.document });
  }
}
publish('Bikers', Bikers);
