import { expect, test, vi } from 'vitest';
import { outcome } from '../../../test/setup/waiting.ts';
import { Session } from '../../server/core/session/session.ts';
import '../register.ts';
import { CVDB, type DocumentName } from './registry.ts';

const app = new Session('hooks');
const now = new Date('2024-03-12T17:30:00Z');
type Values = Record<string, unknown>;

test.each<[DocumentName, given: Values, made: Values]>([
  [
    'Evento',
    { DifficoltaTecnica: 0, Aperto: false, Prenotabile: false },
    {
      ...{ Tipo: 'G', DifficoltaTecnica: 1, DifficoltaFisica: 1, Stato: 'I', FileFoto: 'foto1.jpg' },
      ...{ InviaNotifica: false, Aperto: true, TipoContattoInfo: 0, Prenotabile: true, TerzoTempo: false },
    },
  ],
  [
    'Evento',
    { Tipo: 'E', Stato: 'A', FileFoto: 'foto3.jpg' },
    { Tipo: 'E', Stato: 'A', FileFoto: 'foto3.jpg' },
  ],
  ['Giro', { DifficoltaFisica: 4, Tipo: '' }, { Tipo: 'G', DifficoltaFisica: 4, IndiceMorvisco: 0 }],
  ['Partecipante', { creaMemo: false }, { Tipo: 'E', DataOra: now, creaMemo: true }],
  ['Acconto', {}, { DataOra: now }],
  ['Merchandising', {}, { Prenotabile: false, Prenotazioni: 0, InEvidenza: false, DataInserimento: now }],
  ['Merchandising', { Prenotabile: true }, { Prenotabile: true }],
  ['Prenotazione', {}, { Stato: 'P', DataOra: now }],
])('a new %s, given %o', (name, given, made) => {
  vi.useFakeTimers({ now, toFake: ['Date'] });
  try {
    const doc = new CVDB[name](app, given);
    doc.inserted = true;
    expect(doc).toMatchObject(made);
    expect(doc.getProp('Codice')).toHaveLength(24);
  } finally {
    vi.useRealTimers();
  }
});

const ride = { Km: 30, Durata: '3 ore', LatitudinePartenza: 45, DifficoltaTecnica: 3 };
const meal = { DataScadenzaTT: now, OraTT: now, LuogoTT: 'Rifugio', LatitudineTT: 45 };

test.each<[DocumentName, given: Values, changed: string, then: Values]>([
  [
    'Evento',
    { ...ride, Tipo: 'E' },
    'Tipo',
    { Km: null, Durata: null, LatitudinePartenza: 45, DifficoltaTecnica: 1 },
  ],
  ['Evento', { ...ride, Tipo: 'G' }, 'Tipo', ride],
  [
    'Evento',
    { ...meal, TerzoTempo: false },
    'TerzoTempo',
    { DataScadenzaTT: null, OraTT: null, LuogoTT: null, LatitudineTT: 45 },
  ],
  ['Merchandising', { NumeroPezzi: 2, Prenotazioni: 3 }, 'NumeroPezzi', { Disponibilita: -1 }],
  ['Prenotazione', { Quantita: 3, Unitario: 1.005 }, 'Quantita', { Totale: 3.01 }],
  ['Prenotazione', { Quantita: 3, Unitario: 2, Totale: 5 }, 'Unitario', { Totale: 5 }],
])('%s with %o after a user has changed %s', async (name, given, property, then) => {
  const doc = new CVDB[name](app, given);
  await outcome(doc.validate({ reason: 'change', property, childLevel: 0 }));
  expect(doc).toMatchObject(then);
});
