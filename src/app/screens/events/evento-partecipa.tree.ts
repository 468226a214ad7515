import type { Definition } from '../../../server/core/ui/definition.ts';
import { Evento } from '../../documents/evento.ts';
import { page } from '../shared/page.ts';
import { column, figureColumns, pictureStrip, rideFigures, titleAndDays } from './event-card.ts';

const choice = <const I extends string, const T extends string, const M extends object>(
  item: I,
  innerText: string,
  name: T,
  more: M,
) =>
  ({
    class: 'IonItem',
    name: item,
    ...more,
    children: [
      { class: 'IonLabel', name: 'IonLabel', innerText },
      { class: 'IonToggle', name, color: 'primary' },
    ],
  }) as const;

export const tree = [
  page('IonNavBar', 'Partecipazione', [
    column(
      {
        class: 'IonCard',
        name: 'IonCard',
        children: [
          pictureStrip,
          {
            class: 'IonCardSection',
            name: 'Content',
            type: 'content',
            children: [...titleAndDays, { class: 'Container', name: 'cntMTB', children: rideFigures }],
          },
        ],
      },
      {
        class: 'IonList',
        name: 'IonList',
        children: [
          choice('PartecipaEvento', "Partecipo all'evento", 'IonToggleEvento', {}),
          choice('TerzoTempo', 'Partecipo al terzo tempo', 'IonToggleTT', {
            _on: { onClick: 'mostraTerzoTempo' },
          }),
        ],
      },
      {
        class: 'Container',
        name: 'InfoTerzoTempo',
        className: 'flex-column',
        visible: false,
        children: [
          { class: 'IonText', name: 'fldTerzoTempo', className: 'padding-horizontal' },
          {
            class: 'IonItem',
            name: 'PartecipantiTT',
            children: [
              {
                class: 'IonInput',
                name: 'fldPartecipantiTT',
                type: 'number',
                label: 'Numero Partecipanti',
                labelPosition: 'stacked',
                value: '1',
                min: 1,
              },
            ],
          },
          {
            class: 'IonItem',
            name: 'ConChi',
            children: [
              {
                class: 'IonInput',
                name: 'fldConChi',
                type: 'textarea',
                label: 'Partecipo insieme a',
                labelPosition: 'stacked',
              },
            ],
          },
        ],
      },
      {
        class: 'Container',
        name: 'cntPartecipa',
        className: 'padding',
        children: [
          {
            class: 'IonButton',
            name: 'btnPartecipa',
            label: 'Partecipa',
            color: 'secondary',
            block: true,
            round: true,
            disabled: true,
            debouncingTimeout: 6000,
            _on: { onClick: 'partecipa' },
          },
        ],
      },
    ),
  ]),
  {
    class: 'Collection',
    name: 'dmEvento',
    of: () => Evento,
    fills: figureColumns,
    _on: { onRowComposition: 'componiEvento' },
  },
] as const satisfies readonly Definition[];
