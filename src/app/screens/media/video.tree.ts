import type { Definition, Only, Properties } from '../../../server/core/ui/definition.ts';
import { Video } from '../../documents/video.ts';
import { resources } from '../../resources.ts';
import { barButtons, headerButton } from '../shared/editor.ts';
import { nothing } from '../shared/nothing.ts';
import { column, page } from '../shared/page.ts';

const tab = <const N extends string, const M extends Properties<'IonSegmentButton'>>(
  name: N,
  label: string,
  more: Only<M, 'IonSegmentButton'>,
) => ({ class: 'IonSegmentButton', name, label, ...more, _on: { onClick: 'cambiaTipo' } }) as const;

export const tree = [
  page(
    'IonNavBar',
    'Video',
    [
      column(
        {
          class: 'Container',
          name: 'SegmentCnt',
          className: 'padding',
          children: [
            {
              class: 'IonSegment',
              name: 'IonSegment',
              color: 'secondary',
              children: [
                tab('Tab1', 'Istituzionali', { className: 'segment-activated' }),
                tab('Tab2', 'Altro', {}),
                tab('Tab3', 'Vota', { visible: false }),
              ],
            },
          ],
        },
        {
          class: 'Container',
          name: 'InfoText',
          className: 'padding-horizontal',
          visible: false,
          children: [
            {
              class: 'IonText',
              name: 'Text',
              type: 'p',
              innerText: 'Le votazioni potranno essere effettuate dal 28/11/2017 al 31/12/2017',
            },
          ],
        },
        {
          class: 'IonCard',
          name: 'TemplateVideo',
          children: [
            {
              class: 'IonCardSection',
              name: 'IonCardSection',
              children: [
                {
                  class: 'IonList',
                  name: 'IonList',
                  noLines: true,
                  children: [
                    {
                      class: 'IonItem',
                      name: 'IonItem',
                      children: [
                        { class: 'IonAvatar', name: 'AvatarVideo', itemSide: 'left', src: resources.Avatar },
                        {
                          class: 'IonLabel',
                          name: 'IonLabel',
                          _on: { onClick: 'guarda' },
                          children: [
                            { class: 'IonText', name: 'Title', type: 'h2' },
                            { class: 'IonText', name: 'NomeAutore', type: 'p' },
                          ],
                        },
                        {
                          class: 'IonButton',
                          name: 'btnVota',
                          label: 'Vota',
                          outline: true,
                          itemSide: 'right',
                          visible: false,
                          _on: { onClick: 'vota' },
                        },
                        {
                          class: 'IonButton',
                          name: 'btnEspandi',
                          icon: 'arrow-dropdown-circle',
                          iconPosition: 'only',
                          clear: true,
                          itemSide: 'right',
                          label: 'Descrizione',
                          _on: { onClick: 'espandi' },
                        },
                      ],
                    },
                    {
                      class: 'IonText',
                      name: 'DescrizioneVideo',
                      type: 'p',
                      className: 'margin-0 padding-horizontal font-small text-nowrap',
                    },
                  ],
                },
              ],
            },
          ],
        },
        nothing('NessunVideo', 'Nessun video'),
      ),
    ],
    barButtons(
      headerButton('btnAddVideo', 'add-circle', 'Nuovo video', 'nuovoVideo'),
      headerButton('btnCerca', 'search', 'Cerca', 'cerca'),
    ),
  ),
  {
    class: 'Collection',
    name: 'dmVideo',
    of: () => Video,
    orderBy: 'DataInserimento desc',
    pageSize: 20,
    template: 'TemplateVideo',
    fills: { Title: 'Titolo', DescrizioneVideo: 'Descrizione' },
    _on: { onRowComposition: 'componi' },
  },
] as const satisfies readonly Definition[];
