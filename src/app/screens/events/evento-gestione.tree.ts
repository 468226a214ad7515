import type { Checked, Definition } from '../../../server/core/ui/definition.ts';
import { Evento } from '../../documents/evento.ts';
import { TipoAttivita } from '../../documents/tipo-attivita.ts';
import { settings } from '../../settings.ts';
import { vltContattiInfo, vltLocation } from '../../values/club-lists.ts';
import {
  dateTime,
  editor,
  field,
  headerButton,
  heading,
  labelAbove,
  select,
  toggle,
} from '../shared/editor.ts';
import { address, grade, photo } from '../shared/route-fields.ts';
import { column } from '../shared/page.ts';

const clock = { displayFormat: 'HH:mm' } as const;

const section = <const N extends string, const C extends readonly unknown[]>(
  name: N,
  title: string,
  ...children: C & Checked<C>
) => ({ class: 'IonList', name, children: [heading('Divider', title), ...children] }) as const;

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
      labelAbove('lblTipoAttivita', 'Tipo Attività'),
      select('TipoAttivita', 'sltTipoAttivita', 'Tipo attività', {}),
      labelAbove('lblLocation', 'Location'),
      select('Location', 'fldLocation', 'Location', { list: vltLocation.getValues() }),
      ...dateTime('LabelDaData', 'Da data', 'DaData', 'fldDaData', years),
      field('Titolo', 'fldTitolo', 'Titolo', {}),
      field('Descrizione', 'fldDescrizione', 'Descrizione', { type: 'textarea', rows: 10 }),
      field('Posti', 'fldPosti', 'Posti disponibili', { type: 'number', min: 0, max: 50 }),
      labelAbove('LabelInfo', 'Per info e prenotazione'),
      select('Informazioni', 'fldInformazioni', 'Info e prenotazioni', {
        list: vltContattiInfo.getValues(),
        maxWidth: '92%',
      }),
    ],
  },
  section(
    'IonListRitrovo',
    'RITROVO',
    ...dateTime('LabelOraRitrovo', 'Ora', 'OraRitrovo', 'fldOraRitrovo', clock),
    address('LuogoRitrovo', 'fldLuogoRitrovo', 'Luogo', 'scegliRitrovo'),
  ),
  section(
    'IonListPartenza',
    'PARTENZA',
    ...dateTime('LabelOraPartenza', 'Ora', 'OraPartenza', 'fldOraPartenza', clock),
    address('LuogoPartenza', 'fldLuogoPartenza', 'Luogo', 'scegliPartenza'),
  ),
  section(
    'IonListInfo',
    'INFO',
    field('Durata', 'fldDurata', 'Durata', {}),
    field('Km', 'fldKm', 'Km', { type: 'number', min: 0 }),
    field('DislivelloPositivo', 'fldDislivelloPositivo', 'Dislivello positivo', { type: 'number', min: 0 }),
    field('DislivelloNegativo', 'fldDislivelloNegativo', 'Dislivello negativo', { type: 'number' }), // some write -300
    field('LinkWhipLive', 'fldLinkWhipLive', 'Link Whip Live', { placeholder: settings.liveTrackingUrl }),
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
        ...dateTime('LabelDataTT', 'Data Scadenza Terzo Tempo', 'DataTT', 'fldDataScadenza', {
          displayFormat: 'DD/MM/YYYY HH:mm',
          ...years,
        }),
        ...dateTime('LabelOraTT', 'Ora', 'OraTT', 'fldOraTT', clock),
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
  photo,
] as const;

export const tree = [
  editor(
    'IonNavlbar',
    'Nuova attività',
    [column(...form)],
    headerButton('btnGiri', 'bicycle', 'Scegli un giro', 'scegliGiro'),
  ),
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
