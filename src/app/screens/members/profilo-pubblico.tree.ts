import type { Definition } from '../../../server/core/ui/definition.ts';
import { Evento } from '../../documents/evento.ts';
import { Mtb } from '../../documents/mtb.ts';
import { Utente } from '../../documents/utente.ts';
import { resources } from '../../resources.ts';
import { barButton, barButtons } from '../shared/editor.ts';
import { nothing } from '../shared/nothing.ts';
import { column, page } from '../shared/page.ts';
import { pastEvent } from '../shared/past-event.ts';
import { bikeRow, bikeTexts } from './bike-row.ts';

export const tree = [
  page(
    'IonNavlbar',
    'Profilo',
    [
      column(
        {
          class: 'Container',
          name: 'AvatarContainer',
          className: 'padding text-center',
          children: [
            {
              class: 'Image',
              name: 'Avatar',
              className: 'avatar',
              src: resources.Avatar,
              alt: 'La foto del biker',
              _on: { onClick: 'apriFoto' },
            },
            { class: 'IonText', name: 'fldNick', type: 'h2', className: 'font-weight-600' },
            { class: 'IonText', name: 'fldNome', type: 'h3' },
            { class: 'IonText', name: 'fldEmail', className: 'margin-0 color-vibrant' },
          ],
        },
        {
          class: 'IonSegment',
          name: 'IonSegment',
          color: 'secondary',
          style: { width: 'auto', margin: '0 8px 8px' },
          children: [
            {
              class: 'IonSegmentButton',
              name: 'Tab1',
              label: 'Le mie MTB',
              className: 'segment-activated',
              _on: { onClick: 'mostraMtb' },
            },
            {
              class: 'IonSegmentButton',
              name: 'Tab2',
              label: 'I miei Giri',
              _on: { onClick: 'mostraGiri' },
            },
          ],
        },
        {
          class: 'Container',
          name: 'cntMTB',
          children: [
            { class: 'IonList', name: 'ListMTB', children: [bikeRow('tplMTB', 'tmbMTB', 'apriMtb')] },
            nothing('NessunaMtb', 'Nessuna MTB presente', 'txtNoMTB'),
          ],
        },
        {
          class: 'Container',
          name: 'cntGiri',
          children: [
            { class: 'IonList', name: 'ListGiri', children: [pastEvent('tplGiri', 'apriGiro')] },
            nothing('NessunGiro', 'Non ha partecipato a nessun evento', 'txtNoGiri'),
          ],
        },
      ),
    ],
    barButtons(barButton('btnMappa', 'pin', 'Mappa', 'apriMappa')),
  ),
  {
    class: 'Collection',
    name: 'dmUtente',
    of: () => Utente,
    fills: { fldNick: 'NickName' },
    _on: { onRowComposition: 'componiUtente' },
  },
  {
    class: 'Collection',
    name: 'dmMtb',
    of: () => Mtb,
    template: 'tplMTB',
    fills: bikeTexts,
    _on: { onRowComposition: 'componiMtb' },
  },
  {
    class: 'Collection',
    name: 'dmEventi',
    of: () => Evento,
    autoLoad: false,
    template: 'tplGiri',
    fills: { TitoloEvento: 'Titolo' },
    _on: { onRowComposition: 'componiGiro' },
  },
] as const satisfies readonly Definition[];
