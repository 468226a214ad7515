import { encodeMarkup } from '../../../shared/markup.ts';
import { settings } from '../../settings.ts';

const association = settings.club;
const club = `<b>${encodeMarkup(association.name)}</b>`;

const lines = (...items: string[]): string => items.map((item) => `<br> - ${item}`).join('');

const sections: readonly (readonly [heading: string, ...paragraphs: string[]])[] = [
  [
    'INFORMATIVA AL TRATTAMENTO DEI DATI PERSONALI',
    `I Suoi dati personali sono trattati da ${club}, titolare del trattamento, secondo i principi di correttezza, liceità, trasparenza e tutela della riservatezza del Regolamento (UE) 2016/679 (GDPR).`,
  ],
  [
    'MODALIT&Agrave; E FINALIT&Agrave; DEL TRATTAMENTO DATI',
    'I dati sono trattati con strumenti elettronici e su carta, per adempiere agli obblighi di legge e per fornire il servizio richiesto.',
    `Dati richiesti dalla legge per l’iscrizione all’associazione:${lines(
      'nome',
      'cognome',
      'luogo e data di nascita',
      'residenza',
      'codice fiscale',
      'recapiti',
      'professione',
      'idoneità alla pratica sportiva',
    )}`,
    `Dati richiesti per la registrazione nell’app:${lines(
      'indirizzo e-mail o numero di telefono',
      'nome e cognome',
      'nickname',
    )}`,
    `Informazioni che l’app usa solo con il Suo consenso:${lines(
      'posizione',
      'stato e identità del dispositivo',
      'lettura e modifica della memoria del dispositivo',
      'microfono',
      'invio e ricezione di dati',
      'informazioni sulla connessione',
      'impostazioni di audio e vibrazione',
      'avvio all’accensione del dispositivo',
      'controllo della modalità di sospensione',
    )}`,
    'Previo consenso esplicito i dati possono essere usati per comunicazioni e iniziative promozionali dell’associazione o dei suoi partner commerciali.',
  ],
  [
    'BASE GIURIDICA',
    'Il trattamento si fonda sugli obblighi di legge e, per i dati facoltativi, sul consenso che Lei esprime approvando questa informativa.',
  ],
  [
    'CATEGORIE DI DESTINATARI',
    'I dati non sono diffusi. Possono riceverli, per quanto necessario, gli enti sportivi e assicurativi a cui l’associazione è affiliata, le autorità che ne hanno diritto e chi gestisce per conto dell’associazione i servizi dell’app.',
  ],
  [
    'STRUTTURE INFORMATICHE',
    'Attività di trattamento: gestione dei dati degli associati<br>Struttura informatica: dell’associazione<br>Tipo: Interna',
  ],
  [
    'PERIODO DI CONSERVAZIONE',
    'I dati necessari a contratti e contabilità sono conservati per il tempo che il rapporto richiede. I dati di chi ha avuto solo un contatto con l’associazione sono cancellati o resi anonimi, salvo consenso. In ogni caso i dati sono trattati per la durata dell’iscrizione o del rapporto e per i dieci anni successivi alla loro raccolta.',
  ],
  [
    'DIRITTI DELL&rsquo;INTERESSATO',
    `Il GDPR Le riconosce il diritto di:${lines(
      'sapere se esistono dati che La riguardano e averne copia',
      'conoscere l’origine dei dati, le finalità e le modalità del trattamento',
      'far rettificare i dati inesatti e integrare quelli incompleti',
      'far cancellare i dati',
      'limitare il trattamento',
      'ricevere i dati in un formato leggibile da un computer e trasferirli ad altri',
      'opporsi al trattamento, anche per fini promozionali',
      'non essere sottoposto a decisioni basate solo su un trattamento automatico',
      'revocare il consenso in ogni momento',
      'presentare reclamo al Garante per la protezione dei dati personali',
    )}`,
  ],
];

const controller = [
  'Titolare del trattamento dei Suoi dati personali è',
  [
    club,
    association.address,
    `Codice Fiscale ${association.taxCode}`,
    `Partita IVA ${association.vatNumber}`,
    association.email,
  ].join('<br>'),
];

const paragraph = (text: string): string => `<p>${text}</p>`;

/** The club's notice on the members' personal data, as markup. */
export const privacyText =
  sections
    .map(([heading, ...paragraphs]) => `<b>${heading}</b>${paragraphs.map(paragraph).join('')}`)
    .join('<br>') + controller.map(paragraph).join('');
