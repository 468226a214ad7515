import { Locale } from '../../src/server/core/locale/locale.ts';
import type { Session } from '../../src/server/core/session/session.ts';
import { DataMap } from '../../src/server/datamap/datamap.ts';
import { databaseSession } from '../database/session.ts';
import type { DataType } from '../../src/server/database/model/datatypes.ts';
import type { Row, SelectQuery } from '../../src/server/database/model/query.ts';

/** A session as far as data maps without a screen see it, in a zone that is not the test's own. */
export function mapSession(): Session {
  const dttobj = { addItem() {}, addException() {}, addWarning() {} } as never;
  const session = databaseSession({ dttobj });
  const locale = new Locale(session as unknown as Session);
  locale.timeZone = 'Europe/Rome';
  locale.setLanguage('it');
  return Object.assign(session, { locale }) as unknown as Session;
}

/** What the columns of the tests are called, with their datatypes. */
export const columns = {
  Codice: 'id',
  Titolo: 'vc',
  Km: 'i',
  Prezzo: 'd',
  Data: 'da',
  DataOra: 'dt',
  Ora: 'ti',
  Chiuso: 'b',
  Dati: 'j',
} satisfies Record<string, DataType>;

export const eventQuery = (): SelectQuery => ({
  type: 's',
  select: Object.keys(columns).map((expr) => ({ expr, from: 'E' })),
  from: [{ expr: 'Evento', alias: 'E' }],
});

/** A data map without a database, with the columns above and these rows. */
export function eventMap(...rows: Row[]): DataMap {
  const map = new DataMap();
  map.app = mapSession();
  map.query = eventQuery();
  map.addSchema({
    p: Object.entries(columns).map(([name, datatype]) => ({
      name,
      datatype,
      unbound: false,
      ...(name === 'Codice' ? { pk: true, maxlength: 24 } : {}),
    })),
  });
  for (const row of rows) map.add(row);
  return map;
}
