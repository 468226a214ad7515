import type { Definition } from '../../../server/core/ui/definition.ts';
import { Evento } from '../../documents/evento.ts';
import { field, wideButton } from '../shared/editor.ts';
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
          field('PartecipantiTT', 'fldPartecipantiTT', 'Numero Partecipanti', {
            type: 'number',
            value: '1',
            min: 1,
          }),
          field('ConChi', 'fldConChi', 'Partecipo insieme a', { type: 'textarea' }),
        ],
      },
      {
        class: 'Container',
        name: 'cntPartecipa',
        className: 'padding',
        children: [
          {
            ...wideButton('btnPartecipa', 'Partecipa', 'secondary', 'partecipa'),
            disabled: true,
            debouncingTimeout: 6000,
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
