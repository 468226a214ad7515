import { settings } from '../../settings.ts';
import type { Definition } from '../../../server/core/ui/definition.ts';
import { Iscrizione } from '../../documents/iscrizione.ts';
import { dateTime, field, heading } from '../shared/editor.ts';
import { page } from '../shared/page.ts';

const clears = { _on: { onClick: 'togliErrore' } } as const;

export const tree = [
  page('IonNavBar', 'Iscrizione', [
    {
      class: 'IonList',
      name: 'IonListRichiesta',
      children: [
        field('Cognome', 'fldCognome', 'Cognome', {}),
        field('Nome', 'fldNome', 'Nome', {}),
        field('LuogoNascita', 'fldLuogoNascita', 'Nato a', {}),
        ...dateTime('lblDataNascita', 'In data', 'DataNascita', 'fldDataNascita', clears),
        field('CittaResidenza', 'fldCittaResidenza', 'Residente a', {}),
        field('ProvinciaResidenza', 'fldProvinciaResidenza', 'Prov.', {}),
        field('ViaResidenza', 'fldViaResidenza', 'Via/Viale/Piazza', {}),
        field('NumeroResidenza', 'fldNumeroResidenza', 'Nr.', {}),
        field('Telefono', 'fldTelefono', 'Telefono', {}),
        field('Email', 'fldEmail', 'Email', {}),
        field('CodiceFiscale', 'fldCodiceFiscale', 'Codice fiscale', { maxLength: 16 }),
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
        ...dateTime(
          'lblDataNascitaGenitore',
          'In data',
          'DataNascitaGenitore',
          'fldDataNascitaGenitore',
          clears,
        ),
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
          opens: settings.statuteUrl,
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
