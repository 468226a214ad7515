import type { Definition } from '../../../server/core/ui/definition.ts';
import { Giro } from '../../documents/giro.ts';
import { resources } from '../../resources.ts';
import { figureColumns, gradeIcons, heading, pictureStrip } from '../events/event-card.ts';
import { barButtons, headerButton } from '../shared/editor.ts';
import { column, page } from '../shared/page.ts';

/** A block that opens the way to a place. */
const place = <
  const N extends string,
  const T extends string,
  const B extends string,
  const P extends string,
  const H extends string,
>(
  name: N,
  title: T,
  text: string,
  box: B,
  placeName: P,
  handler: H,
) =>
  ({
    class: 'Container',
    name,
    _on: { onClick: handler },
    children: [
      heading(title, text),
      {
        class: 'Container',
        name: box,
        className: 'd-flex justify-content-between align-items-center',
        children: [
          { class: 'IonText', name: placeName, className: 'margin-0' },
          {
            class: 'Image',
            name: 'Maps',
            src: resources.maps,
            alt: 'Apri la mappa',
            style: { width: '38px', height: '38px', flex: '0 0 38px', marginLeft: '12px' },
          },
        ],
      },
    ],
  }) as const;

/** A name, with what it stands for at the other side. */
const figure = <const R extends string, const T extends string, const N extends string>(
  row: R,
  title: T,
  label: string,
  name: N,
) =>
  ({
    class: 'IonRow',
    name: row,
    children: [
      {
        class: 'IonCol',
        name: 'Col1',
        children: [
          { class: 'IonText', name: title, textColor: 'vibrant', className: 'margin-0', innerText: label },
        ],
      },
      {
        class: 'IonCol',
        name: 'Col2',
        children: [{ class: 'IonText', name, className: 'margin-0 text-right' }],
      },
    ],
  }) as const;

const figures = [
  figure('RowDurata', 'TitoloDurata', 'Durata', 'Durata'),
  figure('RowKm', 'TitoloKm', 'Km', 'Km'),
  figure('RowDislivelloPos', 'TitoloDislivelloPos', 'Dislivello positivo', 'DislivelloPositivo'),
  figure('RowDislivelloNeg', 'TitoloDislivelloNeg', 'Dislivello negativo', 'DislivelloNegativo'),
  figure('RowDifficoltaTecnica', 'TitoloDifficoltaTecnica', 'Difficoltà tecnica', 'DifficoltaTecnica'),
  figure('RowDifficoltaFisica', 'TitoloDifficoltaFisica', 'Difficoltà fisica', 'DifficoltaFisica'),
  {
    class: 'IonRow',
    name: 'RowIcone',
    children: [
      { class: 'IonCol', name: 'Col1' },
      {
        class: 'IonCol',
        name: 'Col2',
        children: [
          {
            class: 'Container',
            name: 'Difficolta',
            className: 'text-right font-xlarge',
            children: gradeIcons,
          },
        ],
      },
    ],
  },
  {
    class: 'IonRow',
    name: 'RowStrava',
    children: [
      {
        class: 'IonCol',
        name: 'Col1',
        children: [
          {
            class: 'IonButton',
            name: 'btnLinkWhip',
            label: 'Whip',
            icon: 'icon-whip-live',
            iconPosition: 'only',
            block: true,
            round: true,
            outline: true,
            _on: { onClick: 'apriWhip' },
          },
        ],
      },
    ],
  },
] as const;

export const tree = [
  page(
    'IonNavBar',
    'Dettaglio giro',
    [
      column({
        class: 'IonCard',
        name: 'IonCard',
        children: [
          { ...pictureStrip, alt: 'La foto del giro' },
          {
            class: 'IonCardSection',
            name: 'Content',
            type: 'content',
            children: [
              { class: 'IonText', name: 'Title', type: 'h2', className: 'font-bold' },
              heading('TitoloDescrizione', 'Descrizione'),
              { class: 'IonText', name: 'Descrizione', style: { whiteSpace: 'pre-line' } },
              place('cntRitrovo', 'TitoloRitrovo', 'Ritrovo', 'RitrovoContainer', 'Ritrovo', 'vaiRitrovo'),
              {
                class: 'Container',
                name: 'cntMTB',
                children: [
                  place(
                    'cntPartenza',
                    'TitoloPartenza',
                    'Partenza',
                    'PartenzaContainer',
                    'Partenza',
                    'vaiPartenza',
                  ),
                  heading('TitoloInfo', 'Info'),
                  { class: 'IonGrid', name: 'IonGrid', className: 'grid-no-gutter', children: figures },
                ],
              },
            ],
          },
        ],
      }),
    ],
    barButtons(
      headerButton('btnEdit', 'create', 'Modifica', 'modifica'),
      headerButton('btnDelete', 'trash', 'Elimina', 'elimina'),
    ),
  ),
  {
    class: 'Collection',
    name: 'dmGiro',
    of: () => Giro,
    fills: {
      ...figureColumns,
      Descrizione: 'Descrizione',
      Ritrovo: 'LuogoRitrovo',
      Partenza: 'LuogoPartenza',
    },
    _on: { onRowComposition: 'componiGiro' },
  },
] as const satisfies readonly Definition[];
