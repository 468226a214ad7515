import type { Definition } from '../../../server/core/ui/definition.ts';
import { Mtb } from '../../documents/mtb.ts';
import { vltMesi } from '../../values/club-lists.ts';
import { field, heading, labelAbove, saveButton, select } from '../shared/editor.ts';
import { page } from '../shared/page.ts';

const photo = {
  class: 'IonItem',
  name: 'IonItem',
  children: [
    {
      class: 'IonCard',
      name: 'IonCard',
      children: [
        {
          class: 'Image',
          name: 'Image',
          className: 'photo-slot',
          alt: 'La foto della bici',
          _on: { onClick: 'scegliFoto' },
        },
      ],
    },
  ],
} as const;

export const tree = [
  page(
    'IonNavbar',
    'Nuova MTB',
    [
      {
        class: 'IonList',
        name: 'DatiGenerali',
        className: 'narrow',
        children: [
          field('Nome', 'fldNome', 'Nome', {}),
          field('Descrizione', 'fldDescrizione', 'Descrizione', { type: 'textarea', rows: 3 }),
        ],
      },
      {
        class: 'IonList',
        name: 'Acquisto',
        className: 'narrow',
        children: [
          heading('Divider', 'DATA DI ACQUISTO'),
          labelAbove('LabelMese', 'Mese'),
          select('Mese', 'fldMese', 'Mese', {
            list: vltMesi.getValues().map(({ n, v }) => ({ n, v: String(v) })),
          }),
          labelAbove('LabelAnno', 'Anno'),
          {
            class: 'IonItem',
            name: 'Anno',
            children: [{ class: 'IonInput', name: 'fldAnno', label: 'Anno', labelPosition: 'hidden' }],
          },
        ],
      },
      {
        class: 'IonList',
        name: 'Foto',
        className: 'narrow',
        noLines: true,
        children: [heading('DividerFoto', 'FOTO'), photo],
      },
    ],
    saveButton,
  ),
  {
    class: 'Collection',
    name: 'dmMtb',
    of: () => Mtb,
    fills: {
      'fldNome.value': 'Nome',
      'fldDescrizione.value': 'Descrizione',
      'fldMese.value': 'Mese',
      'fldAnno.value': 'Anno',
    },
    _on: { onRowComposition: 'componi' },
  },
] as const satisfies readonly Definition[];
