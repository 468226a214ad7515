import type { Definition } from '../../../server/core/ui/definition.ts';
import { Evento } from '../../documents/evento.ts';
import { eventRow } from '../shared/event-row.ts';
import { columnWidth, page } from '../shared/page.ts';

export const tree = [
  page('IonNavBar', 'Attività', [
    {
      class: 'Container',
      name: 'cntTitolo',
      className: 'padding',
      style: columnWidth,
      children: [
        {
          class: 'Container',
          name: 'crdTipoAttivita',
          className: 'd-flex align-items-center rounded',
          style: { backgroundColor: '#fff', padding: '10px' },
          children: [
            {
              class: 'Container',
              name: 'cntIcon',
              className: 'rounded-circle d-flex justify-content-center align-items-center',
              style: { flex: '0 0 45px', height: '45px', marginRight: '12px' },
              children: [
                {
                  class: 'IonIcon',
                  name: 'icoTipoAttivita',
                  style: { color: '#fff', fontSize: '26px' },
                },
              ],
            },
            {
              class: 'Container',
              name: 'cntTesti',
              style: { minWidth: '0' },
              children: [
                {
                  class: 'IonText',
                  name: 'lblTipoAttivita',
                  type: 'h6',
                  className: 'font-bold margin-0',
                },
                { class: 'IonText', name: 'txtDescTipoAttivita', className: 'color-dark margin-0' },
              ],
            },
          ],
        },
      ],
    },
    {
      class: 'Container',
      name: 'LstContainerAttivita',
      style: columnWidth,
      children: [
        {
          class: 'Container',
          name: 'nessuneventocnt',
          className: 'padding-horizontal',
          visible: false,
          children: [{ class: 'IonText', name: 'nessuneventotext', type: 'h3', alignment: 'center' }],
        },
        { class: 'IonList', name: 'IonList', children: [eventRow('Template', '', 'Info', '')] },
      ],
    },
  ]),
  {
    class: 'Collection',
    name: 'dmEventi',
    of: () => Evento,
    autoLoad: false,
    template: 'Template',
    fills: { TitoloEvento: 'Titolo' },
    _on: { onRowComposition: 'componiEvento' },
  },
] as const satisfies readonly Definition[];
