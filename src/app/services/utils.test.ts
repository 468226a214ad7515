import { expect, test } from 'vitest';
import { Session } from '../../server/core/session/session.ts';
import { Collection } from '../../server/documents/collection.ts';
import '../../server/documents/register.ts';
import { CVDB } from '../documents/registry.ts';
import '../register.ts';

const { Utils } = CVDB;
const app = new Session('helpers');
app.locale.timeZone = 'Europe/Rome';
const winter = (time: string): Date => new Date(`2024-01-01T${time}Z`);

test.each([
  ['hours and minutes', Utils.getOreMinuti(app, winter('06:05')), '07:05'],
  ['midnight', Utils.getOreMinuti(app, winter('23:00')), '00:00'],
  ['no time', Utils.getOreMinuti(app, null), ''],
  ['the month', Utils.getMonthName(app, new Date('2024-05-31T22:30Z')), 'GIU'],
  ['an end earlier on the same day', Utils.verificaPeriodo(app, winter('20:00'), winter('08:00')), true],
  ['an end on the day before', Utils.verificaPeriodo(app, winter('23:10'), winter('22:50')), false],
  ['no picture', Utils.getFoto(app, '  '), ''],
  ['places', Utils.getAddressList(app, [{ description: 'Lago' }]), [{ v: 'Lago', n: 'Lago' }]],
  ['no places', Utils.getAddressList(app, undefined), []],
])('%s', (_, shown, expected) => {
  expect(shown).toEqual(expected);
});

test('a list keeps the rides whose title has the text', () => {
  const rides = new Collection(app, CVDB.Giro);
  for (const Titolo of ['Giro del LAGO', 'Cima']) rides.add(new CVDB.Giro(app, { Titolo }));
  const shown = (text: string): string[] => {
    Utils.filtraGiri(app, rides, text);
    return rides
      .getLoopCollection()
      .filter(({ hidden }) => !hidden)
      .map(({ Titolo }) => Titolo);
  };
  expect([shown('lago'), shown('CIMA'), shown('')]).toEqual([
    ['Giro del LAGO'],
    ['Cima'],
    ['Giro del LAGO', 'Cima'],
  ]);
});
