import type { Checked, Definition } from '../../../server/core/ui/definition.ts';
import { Giro } from '../../documents/giro.ts';
import { settings } from '../../settings.ts';
import { editor, field, heading } from '../shared/editor.ts';
import { address, grade, photo } from '../shared/route-fields.ts';
import { column } from '../shared/page.ts';

const amount = { type: 'number', min: 0 } as const;

const list = <const N extends string, const C extends readonly unknown[]>(
  name: N,
  ...children: C & Checked<C>
) => ({ class: 'IonList', name, children }) as const;

const form = [
  list(
    'IonList',
    field('Titolo', 'fldTitolo', 'Titolo', {}),
    field('Descrizione', 'fldDescrizione', 'Descrizione', { type: 'textarea', rows: 10 }),
  ),
  list(
    'IonListRitrovo',
    heading('DividerRitrovo', 'RITROVO'),
    address('LuogoRitrovo', 'fldLuogoRitrovo', 'Luogo', 'scegliRitrovo'),
  ),
  list(
    'IonListPartenza',
    heading('DividerPartenza', 'PARTENZA'),
    address('LuogoPartenza', 'fldLuogoPartenza', 'Luogo', 'scegliPartenza'),
  ),
  list(
    'IonListInfo',
    heading('DividerInfo', 'INFO'),
    field('Durata', 'fldDurata', 'Durata', {}),
    field('Km', 'fldKm', 'Km', amount),
    field('DislivelloPositivo', 'fldDislivelloPositivo', 'Dislivello positivo', amount),
    field('DislivelloNegativo', 'fldDislivelloNegativo', 'Dislivello negativo', { type: 'number' }), // some write -300
    field('LinkWhip', 'fldlinkWhipLive', 'Link Whip Live', { placeholder: settings.liveTrackingUrl }),
  ),
  list(
    'IonListDifficolta',
    heading('DividerDifficolta', "DIFFICOLTA'"),
    ...grade('DifficoltaTecnica', 'Difficoltà tecnica', 'BadgeDT', 'fldDifficoltaTecnica', 'cambiaTecnica'),
    ...grade('DifficoltaFisica', 'Difficoltà fisica', 'BadgeDF', 'fldDifficoltaFisica', 'cambiaFisica'),
  ),
  photo,
] as const;

export const tree = [
  editor('IonNavlbar', 'Giro', [column(...form)]),
  {
    class: 'Collection',
    name: 'dmGiro',
    of: () => Giro,
    fills: {
      'fldTitolo.value': 'Titolo',
      'fldDescrizione.value': 'Descrizione',
      'fldLuogoRitrovo.value': 'LuogoRitrovo',
      'fldLuogoPartenza.value': 'LuogoPartenza',
      'fldDurata.value': 'Durata',
      'fldKm.value': 'Km',
      'fldDislivelloPositivo.value': 'DislivelloPositivo',
      'fldDislivelloNegativo.value': 'DislivelloNegativo',
      'fldlinkWhipLive.value': 'linkWhip',
      'fldDifficoltaTecnica.value': 'DifficoltaTecnica',
      'fldDifficoltaFisica.value': 'DifficoltaFisica',
    },
    _on: { onRowComposition: 'componiGiro' },
  },
] as const satisfies readonly Definition[];
