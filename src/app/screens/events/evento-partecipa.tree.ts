import type { Definition } from '../../../server/core/ui/definition.ts';
import { Evento } from '../../documents/evento.ts';
import { field, toggle, wideButton } from '../shared/editor.ts';
import { column, page } from '../shared/page.ts';
import { figureColumns, rideFigures, summary } from './event-card.ts';

export const tree = [
  page('IonNavBar', 'Partecipazione', [
    column(
      summary({ class: 'Container', name: 'cntMTB', children: rideFigures }),
      {
        class: 'IonList',
        name: 'IonList',
        children: [
          toggle('PartecipaEvento', "Partecipo all'evento", 'IonToggleEvento', {}),
          {
            ...toggle('TerzoTempo', 'Partecipo al terzo tempo', 'IonToggleTT', {
              _on: { onChange: 'mostraTerzoTempo' },
            }),
            _on: { onClick: 'spiegaTerzoTempo' },
          },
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
