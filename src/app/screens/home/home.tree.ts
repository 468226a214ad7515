import type { Definition } from '../../../server/core/ui/definition.ts';
import { News } from '../../documents/news.ts';
import { TipoAttivita } from '../../documents/tipo-attivita.ts';
import { menuEntry } from '../../navigation/menu-entries.ts';
import { memoList, memoMap } from '../shared/memo-list.ts';
import { columnWidth } from '../shared/page.ts';
import { profileMap } from '../shared/profile-form.ts';
import { swipeDelete } from '../shared/swipe-delete.ts';
import { addButton, tabPage } from './header.ts';
import { profileTab } from './profile-tab.tree.ts';
import { openingHours, venueMap, venueTab } from './venue-tab.tree.ts';
import { quarzeno, valdessa } from './venues.ts';

const activityTab = {
  class: 'IonTab',
  name: 'TabAttivita',
  title: 'Attività',
  icon: 'bicycle',
  children: [
    tabPage(
      [addButton('btnAddEvent', 'Nuovo evento', 'nuovoEvento')],
      [
        {
          class: 'IonText',
          name: 'txtSeleziona',
          alignment: 'center',
          innerText: 'Seleziona il tipo di attività',
        },
        {
          class: 'Container',
          name: 'cntTipoAttivita',
          className: 'partecipanti-wizard',
          style: { ...columnWidth, padding: '0 8px 8px' },
          children: [
            {
              class: 'Container',
              name: 'tplTipoAttivita',
              className: 'box-partecipante',
              style: {
                flex: '1 1 45%',
                minWidth: '0',
                margin: '6px',
                padding: '14px 8px 10px',
                borderRadius: '10px',
                backgroundColor: '#fff',
              },
              _on: { onClick: 'apriTipo' },
              children: [
                {
                  class: 'Container',
                  name: 'cntIcon',
                  className: 'rounded-circle d-flex justify-content-center align-items-center margin-auto',
                  style: { width: '35px', height: '35px' },
                  children: [
                    {
                      class: 'IonIcon',
                      name: 'icoTipoAttivita',
                      className: 'color-light',
                      style: { fontSize: '20px' },
                    },
                  ],
                },
                {
                  class: 'IonText',
                  name: 'lblTitoloTipoAttivita',
                  className: 'color-dark font-weight-600',
                  style: { fontSize: '14px' },
                },
                {
                  class: 'IonText',
                  name: 'txtDescrizioneTipoAttivita',
                  className: 'color-dark font-small',
                },
              ],
            },
          ],
        },
      ],
    ),
  ],
} as const;

const boardTab = {
  class: 'IonTab',
  name: 'TabBacheca',
  title: 'Bacheca',
  icon: 'filing',
  children: [tabPage([addButton('btnAddEvent', 'Nuovo evento', 'nuovoEvento')], [memoList])],
} as const;

const newsTab = {
  class: 'IonTab',
  name: 'TabNews',
  title: 'News',
  icon: 'paper',
  children: [
    tabPage(
      [addButton('btnAddNews', 'Nuova news', 'nuovaNews')],
      [
        {
          class: 'Container',
          name: 'ListContainerNews',
          style: columnWidth,
          children: [
            {
              class: 'IonList',
              name: 'IonList',
              children: [
                {
                  class: 'IonItem',
                  name: 'tplNews',
                  detail: 'none',
                  wrapText: true,
                  color: 'dark',
                  className: 'bg-dark-soft',
                  style: { minHeight: '80px' },
                  _on: { onClick: 'apriNews' },
                  children: [
                    {
                      class: 'Container',
                      name: 'cntMargin',
                      className: 'd-flex justify-content-center align-items-center',
                      style: { width: '20px', height: '35px' },
                      children: [
                        {
                          class: 'Container',
                          name: 'bdgNewsNonLetta',
                          className: 'rounded-circle',
                          style: { width: '12px', height: '12px', backgroundColor: '#009688' },
                        },
                      ],
                    },
                    {
                      class: 'IonLabel',
                      name: 'IonLabel',
                      children: [
                        { class: 'IonText', name: 'SottotitoloNews', type: 'h3' },
                        { class: 'IonText', name: 'Text', type: 'p' },
                      ],
                    },
                    { ...swipeDelete, name: 'IonSwipeNews', _on: { onSwipeSelected: 'scorriNews' } },
                  ],
                },
              ],
            },
          ],
        },
      ],
    ),
  ],
} as const;

const menuTab = {
  class: 'IonTab',
  name: 'TabMenu',
  title: 'Altro',
  icon: 'more',
  visible: false,
  children: [
    tabPage(
      [],
      [
        {
          class: 'IonList',
          name: 'IonList',
          children: [
            menuEntry('Tesseramento', 'IonLabel', true),
            menuEntry('Merchandising', 'IonLabel', true),
            menuEntry('Video', 'IonLabel', true),
            menuEntry('Storia', 'IonLabel', true),
            menuEntry('Bikers', 'IonLabel', true),
            menuEntry('Giri', 'IonLabel', true),
            menuEntry('Bacheca', 'IonLabel', true),
            menuEntry('Info', 'IonLabel', true),
            menuEntry('Tessera', 'IonLabel', false),
            menuEntry('Profilo', 'IonLabel', false),
            menuEntry('Password', 'IonLabel', false),
          ],
        },
      ],
    ),
  ],
} as const;

export const tree = [
  {
    class: 'IonTabs',
    name: 'Tabs',
    placement: 'bottom',
    layout: 'icon-top',
    color: 'dark',
    selectedPage: 0,
    _on: { onChangePage: 'cambiaTab' },
    children: [
      profileTab,
      activityTab,
      venueTab(quarzeno, [openingHours]),
      venueTab(valdessa, []),
      boardTab,
      newsTab,
      menuTab,
    ],
  },
  profileMap,
  {
    class: 'Collection',
    name: 'dmTipoAttivita',
    of: () => TipoAttivita,
    orderBy: 'Ordine',
    template: 'tplTipoAttivita',
    fills: {
      'icoTipoAttivita.icon': 'Icona',
      lblTitoloTipoAttivita: 'Titolo',
      txtDescrizioneTipoAttivita: 'DescrizioneBreve',
    },
    _on: { onRowComposition: 'componiTipo' },
  },
  {
    class: 'Collection',
    name: 'dmNews',
    of: () => News,
    orderBy: 'DataOra DESC',
    pageSize: 10,
    template: 'tplNews',
    fills: { Text: 'Titolo' },
    _on: { onRowComposition: 'componiNews' },
  },
  venueMap(valdessa),
  venueMap(quarzeno),
  memoMap,
] as const satisfies readonly Definition[];
