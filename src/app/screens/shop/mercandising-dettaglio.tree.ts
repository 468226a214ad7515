import type { Checked, Definition, Only, Properties } from '../../../server/core/ui/definition.ts';
import { Merchandising } from '../../documents/merchandising.ts';
import { Prenotazione } from '../../documents/prenotazione.ts';
import {
  barButtons,
  field,
  headerButton,
  heading,
  labelAbove,
  select,
  wideButton,
} from '../shared/editor.ts';
import { column, page } from '../shared/page.ts';

const image = <const N extends string>(name: N, width: string, height: string) =>
  ({
    class: 'Image',
    name,
    alt: `Foto ${name.at(-1)}`,
    style: { width, height, objectFit: 'cover' },
    _on: { onClick: 'apriFoto' },
  }) as const;

/** One of the ways to share the band among the pictures that there are. */
const band = <const N extends string, const C extends readonly unknown[]>(
  name: N,
  ...images: C & Checked<C>
) =>
  ({
    class: 'Container',
    name,
    className: 'photo-band',
    visible: false,
    children: images,
  }) as const;

const row = <
  const R extends string,
  const T extends string,
  const V extends string,
  const M extends Properties<'IonRow'>,
>(
  name: R,
  title: T,
  label: string,
  value: V,
  more: Only<M, 'IonRow'>,
) =>
  ({
    class: 'IonRow',
    name,
    ...more,
    children: [
      { class: 'IonCol', name: title, className: 'color-vibrant', innerText: label },
      { class: 'IonCol', name: value, className: 'text-right font-weight-600' },
    ],
  }) as const;

export const tree = [
  page(
    'IonNavBar',
    'Gadget',
    [
      column(
        band('Template1', image('ImageA1', '100%', '100%')),
        band('Template2', image('ImageB1', '50%', '100%'), image('ImageB2', '50%', '100%')),
        band(
          'Template3',
          image('ImageC1', '50%', '50%'),
          image('ImageC2', '50%', '50%'),
          image('ImageC3', '100%', '50%'),
        ),
        band(
          'Template4',
          image('ImageD1', '50%', '50%'),
          image('ImageD2', '50%', '50%'),
          image('ImageD3', '50%', '50%'),
          image('ImageD4', '50%', '50%'),
        ),
        {
          class: 'Container',
          name: 'cntGadget',
          className: 'padding',
          children: [
            { class: 'IonText', name: 'NomeGadget', type: 'h2', className: 'font-weight-600' },
            { class: 'IonText', name: 'DescrizioneGadget', type: 'p' },
            {
              class: 'IonText',
              name: 'TitoloInfo',
              type: 'h4',
              className: 'font-weight-600 color-secondary',
              innerText: 'Info',
            },
            {
              class: 'IonGrid',
              name: 'IonGrid',
              className: 'grid-no-gutter info-rows',
              children: [
                row('RowPrezzo', 'TitoloPrezzo', 'Prezzo', 'PrezzoGadget', {}),
                row('RowNumeroPezzi', 'titoloNumeroPezzi', 'Numero Pezzi', 'NumeroPezzi', {}),
                row('Prenotazioni', 'TitoloPren', 'Prenotate', 'Prenotazioni', {
                  className: 'leads-on',
                  _on: { onClick: 'apriPrenotazioni' },
                }),
                row('RowDisponibilita', 'TitoloDisp', 'Disponibilità', 'Disponibilita', {}),
              ],
            },
          ],
        },
        {
          class: 'IonList',
          name: 'IonListPren',
          children: [
            heading('Divider', 'PRENOTAZIONE'),
            labelAbove('LabelTaglia', 'Taglia'),
            select('Taglia', 'fldTaglia', 'Taglia', {}),
            field('Quantita', 'fldQuantita', 'Quantità', {
              type: 'number',
              min: 0,
              _on: { onInput: 'mostraTotale' },
            }),
            field('Totale', 'fldTotale', 'Prezzo Totale €', { disabled: true }),
            field('Note', 'fldNote', 'Note', { type: 'textarea' }),
          ],
        },
        {
          class: 'Container',
          name: 'cntButtons',
          className: 'padding',
          children: [
            wideButton('btnPrenota', 'Prenota', 'primary', 'prenota'),
            wideButton('btnCancella', 'Cancella', 'dark', 'cancella'),
          ],
        },
      ),
    ],
    barButtons(headerButton('btnEdit', 'create', 'Modifica', 'modifica')),
  ),
  {
    class: 'Collection',
    name: 'dmGadget',
    of: () => Merchandising,
    fills: { NomeGadget: 'NomeProdotto', DescrizioneGadget: 'Descrizione', Disponibilita: 'Disponibilita' },
    _on: { onRowComposition: 'componiGadget' },
  },
  {
    class: 'Collection',
    name: 'dmPrenotazione',
    of: () => Prenotazione,
    fills: {
      'fldTaglia.value': 'Taglia',
      'fldQuantita.value': 'Quantita',
      'fldNote.value': 'Nota',
    },
    _on: { onRowComposition: 'mostraTotale' },
  },
  {
    class: 'DataMap',
    name: 'dmTaglia',
    p: [
      { name: 'Codice', datatype: 'vc' },
      { name: 'Descrizione', datatype: 'vc' },
    ],
    feeds: { fldTaglia: ['Codice', 'Descrizione'] },
  },
] as const satisfies readonly Definition[];
