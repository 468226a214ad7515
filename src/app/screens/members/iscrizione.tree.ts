import type { Definition } from '../../../server/core/ui/definition.ts';
import { Iscrizione } from '../../documents/iscrizione.ts';
import { field, heading, labelAbove } from '../shared/editor.ts';
import { page } from '../shared/page.ts';

/** The visible label stands above the row; screen readers find the field's own one. */
const day = <const L extends string, const N extends string>(label: L, name: N) =>
  [
    labelAbove(label, 'In data'),
    {
      class: 'IonItem',
      className: 'item-label-stacked',
      children: [
        {
          class: 'IonDateTime',
          name,
          label: 'In data',
          labelPosition: 'hidden',
          displayFormat: 'DD/MM/YYYY',
          cancelText: 'Annulla',
          doneText: 'Ok',
          _on: { onClick: 'togliErrore' },
        },
      ],
    },
  ] as const;

export const tree = [
  page('IonNavBar', 'Iscrizione', [
    {
      class: 'IonList',
      name: 'IonListRichiesta',
      children: [
        field('Cognome', 'fldCognome', 'Cognome', {}),
        field('Nome', 'fldNome', 'Nome', {}),
        field('LuogoNascita', 'fldLuogoNascita', 'Nato a', {}),
        ...day('lblDataNascita', 'fldDataNascita'),
        field('CittaResidenza', 'fldCittaResidenza', 'Residente a', {}),
        field('ProvinciaResidenza', 'fldProvinciaResidenza', 'Prov.', {}),
        field('ViaResidenza', 'fldViaResidenza', 'Via/Viale/Piazza', {}),
        field('NumeroResidenza', 'fldNumeroResidenza', 'Nr.', {}),
        field('Telefono', 'fldTelefono', 'Telefono', {}),
        field('Email', 'fldEmail', 'Email', {}),
        field('CodiceFiscale', 'fldCodiceFiscale', 'CodiceFiscale', { maxLength: 16 }),
        field('Professione', 'fldProfessione', 'Professione', {}),
      ],
    },
    {
      class: 'IonList',
      name: 'IonListGenitori',
      children: [
        heading('DividerGenitori', 'CONSENSO DEI GENITORI'),
        field('CognomeNomeGenitore', 'fldCognomeNomeGenitore', 'Cognome e nome', {}),
        field('LuogoNascitaGenitore', 'fldLuogoNascitaGenitore', 'Nato a', {}),
        ...day('lblDataNascitaGenitore', 'fldDataNascitaGenitore'),
      ],
    },
    {
      class: 'Container',
      name: 'cntIscriviti',
      className: 'padding text-center',
      children: [
        {
          class: 'IonText',
          name: 'lnkStatuo',
          style: { textDecoration: 'underline' },
          innerText: 'Consulta lo statuto',
          _on: { onClick: 'apriStatuto' },
        },
        {
          class: 'IonButton',
          name: 'btnIscriviti',
          label: 'Richiedi iscrizione',
          color: 'primary',
          round: true,
          _on: { onClick: 'iscriviti' },
        },
      ],
    },
  ]),
  {
    class: 'Collection',
    name: 'dmIscrizione',
    of: () => Iscrizione,
    fills: {
      'fldCognome.value': 'Cognome',
      'fldNome.value': 'Nome',
      'fldLuogoNascita.value': 'LuogoNascita',
      'fldDataNascita.value': 'DataNascita',
      'fldCittaResidenza.value': 'CittaResidenza',
      'fldProvinciaResidenza.value': 'ProvinciaResidenza',
      'fldViaResidenza.value': 'ViaResidenza',
      'fldNumeroResidenza.value': 'NumeroViaResidenza',
      'fldTelefono.value': 'Telefono',
      'fldEmail.value': 'Email',
      'fldCodiceFiscale.value': 'CodiceFiscale',
      'fldProfessione.value': 'Professione',
      'fldCognomeNomeGenitore.value': 'CognomeNomeGenitore',
      'fldLuogoNascitaGenitore.value': 'LuogoNascitaGenitore',
      'fldDataNascitaGenitore.value': 'DataNascitaGenitore',
    },
  },
] as const satisfies readonly Definition[];
