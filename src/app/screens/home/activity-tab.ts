import type { Waiting } from '../../../shared/coroutine.ts';
import { CVDB } from '../../documents/registry.ts';
import type { TipoAttivita } from '../../documents/tipo-attivita.ts';
import { newest } from '../shared/newest.ts';
import type { Home } from './home.ts';

/** Shows the kinds of activities, and behind them a card for all of them together. */
export function* loadActivityTypes(home: Home): Waiting<void> {
  const isNewest = newest(home, 'types');
  const types = yield* CVDB.TipoAttivita.loadCollection(home.app, {}, { orderBy: 'Ordine' });
  if (!isNewest()) return;
  types.add(
    new CVDB.TipoAttivita(home.app, {
      ...{ Titolo: 'Tutti', Descrizione: 'Tutte le nostre attività' },
      ...{ Icona: 'expand', Colore: '#e5550c' },
    }),
  );
  home.dmTipoAttivita.collection = types;
}

export function showActivityType({ Colore }: TipoAttivita, card: Home['tplTipoAttivita']): void {
  card.cntIcon.style['backgroundColor'] = Colore ?? '';
  card.style['borderBottom'] = `5px solid ${Colore}`;
}
