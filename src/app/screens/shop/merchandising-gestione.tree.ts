import type { Definition } from '../../../server/core/ui/definition.ts';
import { Merchandising } from '../../documents/merchandising.ts';
import { vltStatoMerchand } from '../../values/club-lists.ts';
import { editor, field, heading, labelAbove, select } from '../shared/editor.ts';
import { column } from '../shared/page.ts';

const check = <const I extends string, const F extends string>(name: I, input: F, innerText: string) =>
  ({
    class: 'IonItem',
    name,
    children: [
      { class: 'IonLabel', name: 'IonLabel', innerText },
      { class: 'IonCheckbox', name: input, itemSide: 'right' },
    ],
  }) as const;

const photo = <const D extends string, const I extends string, const F extends string>(
  divider: D,
  title: string,
  item: I,
  image: F,
) =>
  [
    heading(divider, title),
    {
      class: 'IonItem',
      name: item,
      children: [
        {
          class: 'IonCard',
          name: 'IonCard',
          children: [
            {
              class: 'Image',
              name: image,
              alt: title,
              className: 'photo-slot',
              _on: { onClick: 'scegliFoto' },
            },
          ],
        },
      ],
    },
  ] as const;

export const tree = [
  editor('IonNavBar', 'Nuovo gadget', [
    column(
      {
        class: 'IonList',
        name: 'IonList',
        children: [
          field('Titolo', 'fldTitolo', 'Titolo', {}),
          field('Descrizione', 'fldDescrizione', 'Descrizione', { type: 'textarea' }),
          field('Prezzo', 'fldPrezzo', 'Prezzo', { type: 'number', min: 0, step: 0.01 }),
          field('Taglia', 'fldTaglia', 'Taglia', { placeholder: 'S;M;L;XL' }),
          field('NumeroPezzi', 'fldDisponibilita', 'Numero Pezzi', { type: 'number', min: 0, step: 1 }),
          labelAbove('LabelTipo', 'Tipo'),
          select('Tipo', 'fldTipo', 'Tipo', { list: vltStatoMerchand.getValues() }),
          { class: 'IonItem', name: 'Divider', type: 'divider', color: 'dark' },
          check('Prenotabile', 'fldPrenotabile', 'Prenotabile'),
          check('InEvidenza', 'fldInEvidenza', 'In evidenza'),
        ],
      },
      {
        class: 'IonList',
        name: 'IonListFoto',
        noLines: true,
        children: [
          ...photo('DividerFoto1', 'FOTO 1', 'ItemFoto1', 'Foto1'),
          ...photo('DividerFoto2', 'FOTO 2', 'ItemFoto2', 'Foto2'),
          ...photo('DividerFoto3', 'FOTO 3', 'ItemFoto3', 'Foto3'),
          ...photo('DividerFoto4', 'FOTO 4', 'ItemFoto4', 'Foto4'),
        ],
      },
    ),
  ]),
  {
    class: 'Collection',
    name: 'dmGadget',
    of: () => Merchandising,
    fills: {
      'fldTitolo.value': 'NomeProdotto',
      'fldDescrizione.value': 'Descrizione',
      'fldPrezzo.value': 'Prezzo',
      'fldTaglia.value': 'Taglie',
      'fldDisponibilita.value': 'NumeroPezzi',
      'fldTipo.value': 'Stato',
      'fldPrenotabile.checked': 'Prenotabile',
      'fldInEvidenza.checked': 'InEvidenza',
    },
    _on: { onRowComposition: 'componi' },
  },
] as const satisfies readonly Definition[];
