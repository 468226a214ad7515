import type { Definition } from '../../../server/core/ui/definition.ts';
import { Evento } from '../../documents/evento.ts';
import { Partecipante } from '../../documents/partecipante.ts';
import { barButtons, headerButton } from '../shared/editor.ts';
import { column, page } from '../shared/page.ts';
import { figure, figureColumns, heading, picture, place, rideFigures, titleAndDays } from './event-card.ts';

const contact = <const N extends string, const H extends string>(name: N, handler: H) =>
  ({
    class: 'IonText',
    name,
    textColor: 'primary',
    className: 'margin-0',
    style: { textDecoration: 'underline', overflowWrap: 'anywhere' },
    _on: { onClick: handler },
  }) as const;

const text = <const N extends string>(name: N) =>
  ({ class: 'IonText', name, style: { whiteSpace: 'pre-line' } }) as const;

/** Pictures of members, in a row that opens their list. */
const strip = <const N extends string, const T extends string, const H extends string>(
  name: N,
  template: T,
  label: string,
  handler: H,
) =>
  ({
    class: 'Container',
    name,
    className: 'partecipanti',
    debouncingTimeout: 5000,
    _on: { onClick: handler },
    children: [
      { class: 'IonAvatar', name: template },
      { class: 'Container', className: 'sr-only', innerText: label },
    ],
  }) as const;

const button = { class: 'IonButton', round: true, block: true } as const;
const link = { ...button, outline: true } as const;

const staffButton = <const N extends string, const H extends string>(
  name: N,
  label: string,
  color: string,
  handler: H,
) => ({ ...button, name, label, color, visible: false, _on: { onClick: handler } }) as const;

const details = [
  ...titleAndDays,
  {
    class: 'Container',
    name: 'cntInfo',
    children: [
      {
        class: 'IonText',
        name: 'lblInfo',
        type: 'h6',
        textColor: 'primary',
        className: 'font-bold',
        style: { marginTop: '16px' },
        innerText: 'Contatti',
      },
      contact('lnkTel', 'telefona'),
      contact('lnkEmail', 'scrivi'),
    ],
  },
  {
    class: 'Container',
    name: 'cntScadenzaPr',
    children: [heading('TitoloScadenzaPr', 'Termine Prenotazioni'), text('DataScadenzaPr')],
  },
  heading('TitoloDescrizione', 'Descrizione'),
  text('Descrizione'),
  place('cntRitrovo', 'Ritrovo', 'vaiRitrovo', heading('TitoloRitrovo', 'Ritrovo')),
  {
    class: 'Container',
    name: 'cntMTB',
    children: [
      place('cntPartenza', 'Partenza', 'vaiPartenza', heading('TitoloPartenza', 'Partenza')),
      ...rideFigures,
    ],
  },
  {
    class: 'Container',
    name: 'cntTerzoTempo',
    children: [
      heading('TitoloPartenza', 'Terzo Tempo'),
      {
        class: 'IonGrid',
        className: 'grid-no-gutter',
        children: [
          figure('Termine Prenotazioni', 'DataScadenzaTT'),
          figure('Ore', 'OraTT'),
          figure('Luogo', 'NomeLuogoTT'),
        ],
      },
      place('cntLuogoTT', 'LuogoTT', 'vaiTerzoTempo'),
    ],
  },
  {
    class: 'Container',
    name: 'cntAnnotazione',
    children: [heading('TitoloNota', 'Nota'), text('DescrizioneNota')],
  },
  {
    class: 'Container',
    name: 'cntPrenotabile',
    children: [
      heading('TitoloPartecipanti', ''),
      strip('partecipantiContainer', 'Template', 'Mostra i partecipanti', 'apriPartecipanti'),
      {
        class: 'IonButton',
        name: 'btnPartecipa',
        label: 'Parteciperò',
        icon: 'thumbs-up',
        iconPosition: 'left',
        size: 'large',
        clear: true,
        color: 'vibrant',
        className: 'margin-0 text-transform-none color-green',
        style: { paddingLeft: '0' },
        _on: { onClick: 'partecipa' },
      },
    ],
  },
  heading('TitoloTerzoTempo', ''),
  strip('partecipantiContainerTT', 'TemplateTT', 'Mostra chi viene al terzo tempo', 'apriTerzoTempo'),
  {
    class: 'Container',
    name: 'Container',
    className: 'margin-top-15',
    children: [
      {
        ...link,
        name: 'btnLinkWhip',
        label: 'Whip',
        icon: 'icon-whip-live',
        iconPosition: 'only',
        _on: { onClick: 'apriWhip' },
      },
      {
        ...link,
        name: 'btnLinkFacebook',
        icon: 'camera',
        iconPosition: 'only',
        color: 'light',
        label: 'Foto',
        _on: { onClick: 'apriFotoEvento' },
      },
    ],
  },
  {
    class: 'Container',
    name: 'Container1',
    children: [
      { ...link, name: 'btnLinkFocus', label: 'Focus', _on: { onClick: 'apriFocus' } },
      {
        ...link,
        name: 'btnLinkSantaCruz',
        label: 'Santa Cruz',
        color: 'primary',
        _on: { onClick: 'apriSantaCruz' },
      },
    ],
  },
  staffButton('btnConcludi', 'Concludi evento', '', 'concludi'),
  { ...staffButton('btnAnnulla', 'Annulla evento', 'secondary', 'annulla'), debouncingTimeout: 2000 },
  { ...staffButton('btnAcconti', 'Acconti', 'vibrant', 'apriAcconti'), debouncingTimeout: 2000 },
  { ...staffButton('btnElimina', 'Elimina evento', 'danger', 'elimina'), debouncingTimeout: 2000 },
] as const;

const headerButtons = barButtons(
  { ...headerButton('btnEdit', 'create', 'Modifica', 'modifica'), visible: false },
  { ...headerButton('btnDelete', 'trash', 'Elimina', 'eliminaConMemo'), visible: false },
);

const card = {
  class: 'IonCard',
  name: 'IonCard',
  visible: false, // until there is an event in it
  children: [picture, { class: 'IonCardSection', name: 'Content', type: 'content', children: details }],
} as const;

export const tree = [
  page('IonNavBar', 'Dettaglio evento', [column(card)], headerButtons),
  {
    class: 'Collection',
    name: 'dmEvento',
    of: () => Evento,
    fills: {
      ...figureColumns,
      Descrizione: 'Descrizione',
      NomeLuogoTT: 'NomeLuogoTT',
      LuogoTT: 'LuogoTT',
      DescrizioneNota: 'Annotazione',
    },
    _on: { onRowComposition: 'componiEvento' },
  },
  {
    class: 'Collection',
    name: 'dmPartecipanti',
    of: () => Partecipante,
    template: 'Template',
    fills: { 'Template.src': 'Avatar' },
  },
  {
    class: 'Collection',
    name: 'dmTerzoTempo',
    of: () => Partecipante,
    template: 'TemplateTT',
    fills: { 'TemplateTT.src': 'Avatar' },
  },
] as const satisfies readonly Definition[];
