import type { Definition } from '../../../server/core/ui/definition.ts';
import { Evento } from '../../documents/evento.ts';
import { TipoAttivita } from '../../documents/tipo-attivita.ts';
import { vltContattiInfo, vltLocation } from '../../values/club-lists.ts';
import { field, headerButton, heading } from '../shared/editor.ts';
import { address, grade } from '../shared/route-fields.ts';
import { column } from './event-card.ts';

/** The class of a row whose label stands above its field, as those of inputs do. */
const stacked = 'item-label-stacked';
const label = <const N extends string>(name: N, innerText: string) =>
  ({
    class: 'IonLabel',
    name,
    className: 'custom-stacked-label',
    style: { marginLeft: '0' },
    innerText,
  }) as const;

const select = <const L extends string, const N extends string, const M extends object>(
  labelName: L,
  text: string,
  name: N,
  more: M,
) =>
  ({
    class: 'IonItem',
    className: stacked,
    children: [
      label(labelName, text),
      { class: 'IonSelect', name, cancelText: 'Annulla', okText: 'Ok', maxWidth: '92%', ...more },
    ],
  }) as const;

const clock = { displayFormat: 'HH:mm' } as const;

const time = <const I extends string, const L extends string, const N extends string, const M extends object>(
  item: I,
  labelName: L,
  text: string,
  name: N,
  more: M,
) =>
  ({
    class: 'IonItem',
    name: item,
    className: stacked,
    children: [
      label(labelName, text),
      {
        class: 'IonDateTime',
        name,
        cancelText: 'Annulla',
        doneText: 'Ok',
        ...more,
      },
    ],
  }) as const;

const section = <const N extends string, const C extends readonly unknown[]>(
  name: N,
  title: string,
  ...children: C
) => ({ class: 'IonList', name, children: [heading('Divider', title), ...children] }) as const;

const toggle = <const I extends string, const T extends string, const M extends object>(
  item: I,
  text: string,
  name: T,
  more: M,
) =>
  ({
    class: 'IonItem',
    name: item,
    children: [
      { class: 'IonLabel', name: 'IonLabel', innerText: text },
      { class: 'IonToggle', name, color: 'primary', ...more },
    ],
  }) as const;

/** An event of a whole century would be a slip of the finger. */
const years = { min: '2015-01-01', max: '2050-01-01' } as const;

const form = [
  {
    class: 'Container',
    name: 'cntDuplica',
    className: 'text-right',
    children: [
      { class: 'IonButton', name: 'btnDuplica', label: 'Duplica', clear: true, _on: { onClick: 'duplica' } },
    ],
  },
  {
    class: 'IonList',
    name: 'IonList',
    children: [
      select('lblTipoAttivita', 'Tipo Attività', 'sltTipoAttivita', { title: 'Tipo attività' }),
      select('lblLocation', 'Location', 'fldLocation', { title: 'Location', list: vltLocation.getValues() }),
      time('DaData', 'LabelDaData', 'Da data', 'fldDaData', { displayFormat: 'DD/MM/YYYY', ...years }),
      field('Titolo', 'fldTitolo', 'Titolo', {}),
      field('Descrizione', 'fldDescrizione', 'Descrizione', { type: 'textarea', rows: 10 }),
      field('Posti', 'fldPosti', 'Posti disponibili', { type: 'number', min: 0, max: 50 }),
      select('LabelInfo', 'Per info e prenotazione', 'fldInformazioni', {
        title: 'Info e prenotazioni',
        list: vltContattiInfo.getValues(),
      }),
    ],
  },
  section(
    'IonListRitrovo',
    'RITROVO',
    time('OraRitrovo', 'LabelOraRitrovo', 'Ora', 'fldOraRitrovo', clock),
    address('LuogoRitrovo', 'fldLuogoRitrovo', 'Luogo', 'scegliRitrovo'),
  ),
  section(
    'IonListPartenza',
    'PARTENZA',
    time('OraPartenza', 'LabelOraPartenza', 'Ora', 'fldOraPartenza', clock),
    address('LuogoPartenza', 'fldLuogoPartenza', 'Luogo', 'scegliPartenza'),
  ),
  section(
    'IonListInfo',
    'INFO',
    field('Durata', 'fldDurata', 'Durata', {}),
    field('Km', 'fldKm', 'Km', { type: 'number', min: 0 }),
    field('DislivelloPositivo', 'fldDislivelloPositivo', 'Dislivello positivo', { type: 'number', min: 0 }),
    field('DislivelloNegativo', 'fldDislivelloNegativo', 'Dislivello negativo', { type: 'number', min: 0 }),
    field('LinkWhipLive', 'fldLinkWhipLive', 'Link Whip Live', { placeholder: 'https://' }),
    field('LinkFacebook', 'fldlinkFacebook', 'Link foto', {}),
    field('LinkFocus', 'fldLinkFocus', 'Link Focus', {}),
    field('LinkSantaCruz', 'fldLinkSantaCruz', 'Link SantaCruz', {}),
  ),
  section(
    'IonListDifficolta',
    "DIFFICOLTA'",
    ...grade('DifficoltaTecnica', 'Difficoltà tecnica', 'BadgeDT', 'fldDifficoltaTecnica', 'cambiaTecnica'),
    ...grade('DifficoltaFisica', 'Difficoltà fisica', 'BadgeDF', 'fldDifficoltaFisica', 'cambiaFisica'),
  ),
  section(
    'IonListTerzoTempo',
    'TERZO TEMPO',
    toggle('TerzoTempo', "E' previsto il terzo tempo", 'IonToggle', {
      _on: { onChange: 'cambiaTerzoTempo' },
    }),
    {
      class: 'Container',
      name: 'cntTerzoTempo',
      children: [
        time('DataTT', 'LabelDataTT', 'Data Scadenza Terzo Tempo', 'fldDataScadenza', {
          displayFormat: 'DD/MM/YYYY HH:mm',
          ...years,
        }),
        time('OraTT', 'LabelOraTT', 'Ora', 'fldOraTT', clock),
        field('NomeLuogoTT', 'fldNomeLuogoTT', 'Luogo', {}),
        address('LuogoTT', 'fldLuogoTT', 'Indirizzo', 'scegliTerzoTempo'),
      ],
    },
  ),
  section('IonListNotifica', 'NOTIFICA', toggle('Notifica', 'Invia Notifica', 'IonToggleNotif', {})),
  section(
    'IonListAperto',
    'APERTO',
    toggle('Aperto', 'Aperto', 'IonToggleAperto', {}),
    heading('Divider', 'PRENOTABILE'),
    toggle('Prenotabile', 'Prenotabile', 'IonTogglePrenotabile', {}),
  ),
  {
    class: 'IonList',
    name: 'IonListFoto',
    noLines: true,
    children: [
      heading('Divider', 'FOTO'),
      {
        class: 'IonCard',
        name: 'IonCard',
        className: 'bg-transparent',
        children: [
          {
            class: 'Image',
            name: 'Image',
            style: { width: '100%', height: '150px', objectFit: 'cover' },
            _on: { onClick: 'scegliFoto' },
          },
        ],
      },
    ],
  },
] as const;

export const tree = [
  {
    class: 'IonPage',
    name: 'IonPage',
    children: [
      {
        class: 'IonHeader',
        name: 'IonHeader',
        children: [
          {
            class: 'IonNavBar',
            name: 'IonNavlbar',
            color: 'primary',
            backButton: true,
            backButtonText: '<',
            _on: { onBackButton: 'annullaModifiche' },
            children: [
              {
                class: 'IonTitle',
                name: 'IonTitle',
                innerText: 'Nuova attività',
                className: 'color-secondary',
              },
              {
                class: 'IonButtons',
                name: 'IonButtons',
                children: [
                  headerButton('btnGiri', 'bicycle', 'Scegli un giro', 'scegliGiro'),
                  headerButton('btnSalva', 'checkmark-circle', 'Salva', 'salva'),
                ],
              },
            ],
          },
        ],
      },
      { class: 'IonContent', name: 'IonContent', children: [column(...form)] },
    ],
  },
  {
    class: 'Collection',
    name: 'dmEvento',
    of: () => Evento,
    fills: {
      'sltTipoAttivita.value': 'TipoAttivita',
      'fldLocation.value': 'Location',
      'fldDaData.value': 'DaData',
      'fldTitolo.value': 'Titolo',
      'fldDescrizione.value': 'Descrizione',
      'fldPosti.value': 'PostiDisponibili',
      'fldInformazioni.value': 'TipoContattoInfo',
      'fldOraRitrovo.value': 'OraRitrovo',
      'fldLuogoRitrovo.value': 'LuogoRitrovo',
      'fldOraPartenza.value': 'OraPartenza',
      'fldLuogoPartenza.value': 'LuogoPartenza',
      'fldDurata.value': 'Durata',
      'fldKm.value': 'Km',
      'fldDislivelloPositivo.value': 'DislivelloPositivo',
      'fldDislivelloNegativo.value': 'DislivelloNegativo',
      'fldLinkWhipLive.value': 'linkStrava',
      'fldlinkFacebook.value': 'linkFacebook',
      'fldLinkFocus.value': 'linkAlt1',
      'fldLinkSantaCruz.value': 'linkAlt2',
      'fldDifficoltaTecnica.value': 'DifficoltaTecnica',
      'fldDifficoltaFisica.value': 'DifficoltaFisica',
      'IonToggle.checked': 'TerzoTempo',
      'fldDataScadenza.value': 'DataScadenzaTT',
      'fldOraTT.value': 'OraTT',
      'fldNomeLuogoTT.value': 'NomeLuogoTT',
      'fldLuogoTT.value': 'LuogoTT',
      'IonToggleNotif.checked': 'InviaNotifica',
      'IonToggleAperto.checked': 'Aperto',
      'IonTogglePrenotabile.checked': 'Prenotabile',
    },
    _on: { onRowComposition: 'componiEvento' },
  },
  {
    class: 'Collection',
    name: 'dmTipoAttivita',
    of: () => TipoAttivita,
    orderBy: 'Ordine',
    autoLoad: true,
    feeds: { sltTipoAttivita: ['Codice', 'Titolo'] },
  },
] as const satisfies readonly Definition[];
