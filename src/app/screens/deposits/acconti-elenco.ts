import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import { Acconto } from '../../documents/acconto.ts';
import { CVDB } from '../../documents/registry.ts';
import { patterns } from '../../rules/event-text.ts';
import { clubScreen } from '../screen.ts';
import { newest } from '../shared/newest.ts';
import { columnWidth, page } from '../shared/page.ts';

const text = <const N extends string>(name: N) => ({ class: 'IonText', name }) as const;

const tree = [
  page('IonNavlbar', 'Elenco acconti', [
    {
      class: 'Container',
      name: 'ListContainerAcconti',
      style: columnWidth,
      children: [
        {
          class: 'IonList',
          name: 'IonList',
          children: [
            {
              class: 'IonItem',
              name: 'ItemAcconti',
              detail: 'none',
              wrapText: true,
              color: 'dark',
              style: { minHeight: '80px' },
              children: [
                {
                  class: 'IonLabel',
                  name: 'IonLabel1',
                  children: [
                    text('DataAcconto'),
                    { ...text('nickUtente'), type: 'h2' },
                    text('Descrizione'),
                    text('nickAdmin'),
                  ],
                },
                { class: 'IonBadge', name: 'Badge1', color: 'primary' },
              ],
            },
          ],
        },
      ],
    },
  ]),
  {
    class: 'Collection',
    name: 'dmAcconti',
    of: () => Acconto,
    template: 'ItemAcconti',
    fills: {
      nickUtente: 'nickUtente',
      Descrizione: 'Descrizione',
      nickAdmin: 'nickAdmin',
      Badge1: 'Importo',
    },
    _on: { onRowComposition: 'componiAcconto' },
  },
] as const satisfies readonly Definition[];

/** All deposits for an event, the newest first. */
export class AccontiElenco extends clubScreen(tree) implements HandlersOf<typeof tree> {
  /** Is told the event's key in place of options. */
  override *onLoad(evento: unknown): Waiting<void> {
    yield* this.caricaAcconti(String(evento));
  }
  *caricaAcconti(IDEvento: string): Waiting<void> {
    const isNewest = newest(this, 'deposits');
    this.dmAcconti.clear();
    const deposits = yield* CVDB.Acconto.loadCollection(this.app, { IDEvento }, { orderBy: 'DataOra desc' });
    if (isNewest()) this.dmAcconti.collection = deposits;
  }
  componiAcconto({ DataOra }: Acconto, row: AccontiElenco['ItemAcconti']): void {
    row.IonLabel1.DataAcconto.innerText = this.app.locale.moment(DataOra).format(patterns.day);
  }
}
publish('AccontiElenco', AccontiElenco);
