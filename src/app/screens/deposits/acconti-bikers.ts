import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import type { InRow } from '../../../server/datamap/ui/definition.ts';
import type { Evento } from '../../documents/evento.ts';
import { CVDB } from '../../documents/registry.ts';
import { Utente } from '../../documents/utente.ts';
import type { Routes } from '../routes.ts';
import { clubScreen } from '../screen.ts';
import { barButton, barButtons } from '../shared/editor.ts';
import { newest } from '../shared/newest.ts';
import { column, page } from '../shared/page.ts';
import { loadDeposits, totalOf } from './event-deposits.ts';

const tree = [
  page(
    'IonNavBar',
    'Bikers',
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
                class: 'Container',
                name: 'bikersContainer',
                className: 'partecipanti-wizard',
                children: [
                  {
                    class: 'Container',
                    name: 'Template',
                    className: 'box-partecipante',
                    _on: { onClick: 'apriAcconto' },
                    children: [
                      {
                        class: 'Image',
                        name: 'Avatar',
                        className: 'user-photo',
                        style: { margin: '0 auto' },
                      },
                      { class: 'IonText', name: 'Nickname', className: 'margin-0 text-nowrap' },
                      { class: 'IonText', name: 'Quota', textColor: 'danger', className: 'margin-0' },
                    ],
                  },
                ],
              },
            ],
          },
        ],
      }),
    ],
    barButtons(barButton('btnElenco', 'list', 'Elenco acconti', 'apriElenco')),
  ),
  {
    class: 'Collection',
    name: 'dmUtente',
    of: () => Utente,
    orderBy: 'NickName',
    pageSize: 30,
    template: 'Template',
    fills: { Nickname: 'NickName' },
    _on: { onRowComposition: 'componiBiker' },
  },
] as const satisfies readonly Definition[];

/** Who takes part in an event, and what each has paid for it in advance. */
export class AccontiBikers extends clubScreen(tree) implements HandlersOf<typeof tree> {
  declare evento: Evento;
  /** As many as there were when the screen opened. */
  declare numBikers: number;

  override *onLoad({ evento, coll, totale }: Routes['AccontiBikers']): Waiting<void> {
    this.evento = evento;
    const bikers = coll ?? (yield* CVDB.Utente.loadCollection(this.app));
    this.numBikers = bikers.length;
    this.showTotal(totale ?? 0);
    this.IonCard.visible = bikers.length > 0;
    this.dmUtente.collection = bikers;
  }
  override *onBack(): Waiting<void> {
    yield* this.aggiornaImporto();
  }

  *aggiornaImporto(): Waiting<void> {
    const isNewest = newest(this, 'deposits');
    const deposits = yield* loadDeposits(this.app, this.evento);
    if (isNewest()) this.showTotal(totalOf(deposits));
  }
  private showTotal(total: number): void {
    this.IonTitle.innerText = `Bikers (${this.numBikers}) - Tot. ${total} €`;
  }
  componiBiker({ document: biker }: Utente, { Avatar, Quota }: AccontiBikers['Template']): void {
    Avatar.src = biker.getSrcAvatar();
    Quota.innerText = biker.QuotaEvento ? `${biker.QuotaEvento} €` : '';
  }

  apriElenco(): void {
    this.push('AccontiElenco', this.evento.Codice);
  }
  /** A member pays in one deposit, which is corrected when there is more. */
  *apriAcconto(_event: unknown, { row }: InRow<AccontiBikers['dmUtente']>): Waiting<void> {
    const { app, evento } = this;
    const biker = row.document;
    const example = { IDEvento: evento.Codice, IDUtente: biker.Codice };
    const own = yield* CVDB.Acconto.loadCollection(app, example, { orderBy: 'DataOra' });
    this.push('AccontiGestione', { acconto: own.getLoopCollection().at(-1) ?? null, evento, biker });
  }
}
publish('AccontiBikers', AccontiBikers);
