import type { Definition, Only, Properties } from '../../../server/core/ui/definition.ts';
import { Merchandising } from '../../documents/merchandising.ts';
import { Prenotazione } from '../../documents/prenotazione.ts';
import { barButtons, headerButton } from '../shared/editor.ts';
import { nothing } from '../shared/nothing.ts';
import { column, page } from '../shared/page.ts';

const tab = <const N extends string, const H extends string, const M extends Properties<'IonSegmentButton'>>(
  name: N,
  label: string,
  handler: H,
  more: Only<M, 'IonSegmentButton'>,
) => ({ class: 'IonSegmentButton', name, label, ...more, _on: { onClick: handler } }) as const;

const line = <const N extends string>(name: N, type: 'h2' | 'p') =>
  ({ class: 'IonText', name, type }) as const;

const picture = <const N extends string>(name: N) =>
  ({ class: 'IonThumbnail', name, itemSide: 'left' }) as const;

export const tree = [
  page(
    'IonNavBar',
    'Merchandising',
    [
      column(
        {
          class: 'Container',
          name: 'SegmentCnt',
          className: 'padding-top padding-horizontal',
          children: [
            {
              class: 'IonSegment',
              name: 'IonSegment',
              color: 'secondary',
              children: [
                tab('TabPrenotabili', 'Prenotabili', 'mostraPrenotabili', { className: 'segment-activated' }),
                tab('TabDisponibili', 'Disponibili', 'mostraDisponibili', {}),
                tab('TabIMiei', 'I Miei', 'mostraMiei', {}),
              ],
            },
          ],
        },
        {
          class: 'Container',
          name: 'InfoContainer',
          className: 'padding-horizontal',
          children: [
            { class: 'IonText', name: 'infoMerch', type: 'p', alignment: 'center', className: 'font-small' },
          ],
        },
        {
          class: 'Container',
          name: 'listMerch',
          children: [
            {
              class: 'IonList',
              name: 'IonList',
              children: [
                {
                  class: 'IonItem',
                  name: 'TemplateMerc',
                  type: 'button',
                  _on: { onClick: 'apriGadget' },
                  children: [
                    picture('Thumbnail'),
                    {
                      class: 'IonLabel',
                      name: 'IonLabel',
                      children: [line('NomeProdotto', 'h2'), line('Prezzo', 'p'), line('Disponibilita', 'p')],
                    },
                  ],
                },
              ],
            },
          ],
        },
        {
          class: 'Container',
          name: 'listMie',
          visible: false,
          children: [
            {
              class: 'IonList',
              name: 'IonListMie',
              children: [
                {
                  class: 'IonItem',
                  name: 'TemplateMie',
                  type: 'button',
                  detail: 'none',
                  children: [
                    picture('ThumbnailMie'),
                    {
                      class: 'IonLabel',
                      name: 'IonLabel',
                      children: [
                        line('NomeProdottoMie', 'h2'),
                        line('PrezzoMie', 'p'),
                        line('Taglia', 'p'),
                        line('StatoMie', 'p'),
                      ],
                    },
                  ],
                },
              ],
            },
          ],
        },
        nothing('NessunGadget', 'Qui non c’è ancora niente'),
      ),
    ],
    barButtons(
      headerButton('btnConsegna', 'cart', 'Consegna', 'apriConsegna'),
      headerButton('btnAddMerc', 'add-circle', 'Nuovo gadget', 'nuovoGadget'),
    ),
  ),
  {
    class: 'Collection',
    name: 'dmMercatino',
    of: () => Merchandising,
    orderBy: 'InEvidenza desc',
    template: 'TemplateMerc',
    _on: { onRowComposition: 'componiGadget' },
  },
  {
    class: 'Collection',
    name: 'dmPrenotazioni',
    of: () => Prenotazione,
    orderBy: 'Stato desc, DataOra desc',
    template: 'TemplateMie',
    _on: { onRowComposition: 'componiPrenotazione' },
  },
] as const satisfies readonly Definition[];
