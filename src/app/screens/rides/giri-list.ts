import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import type { InRow, RowOf } from '../../../server/datamap/ui/definition.ts';
import { resources } from '../../resources.ts';
import { isStaff } from '../../rules/staff.ts';
import { colourIcons, gradeIcons } from '../events/event-card.ts';
import { clubScreen } from '../screen.ts';
import { barButtons, headerButton } from '../shared/editor.ts';
import { column } from '../shared/page.ts';
import { loadRides, rideMap, rideTexts, search, searchNothing, searchPage } from './ride-search.ts';

const ride = {
  class: 'IonCard',
  name: 'IonCard',
  className: 'event-card',
  _on: { onClick: 'apri' },
  children: [
    {
      class: 'IonCardSection',
      name: 'Content',
      type: 'content',
      children: [
        ...rideTexts,
        {
          class: 'Container',
          name: 'Container',
          className: 'd-flex justify-content-between align-items-end',
          children: [
            {
              class: 'Container',
              name: 'DifficoltaCnt',
              children: [
                {
                  class: 'Container',
                  name: 'Difficolta',
                  className: 'font-xlarge',
                  children: gradeIcons,
                },
              ],
            },
            {
              class: 'Container',
              name: 'cntWhipLogo',
              children: [
                {
                  class: 'Image',
                  name: 'LogoWhip',
                  src: resources['whip-live'],
                  alt: 'Whip Live',
                  style: { width: '50px' },
                },
              ],
            },
          ],
        },
      ],
    },
  ],
} as const;

const tree = [
  searchPage(
    'IonToolbar',
    [column({ class: 'Container', name: 'List', style: { padding: '0 10px' }, children: [ride] })],
    barButtons(
      headerButton('btnMappa', 'pin', 'Mappa', 'apriMappa'),
      headerButton('btnAdd', 'add-circle', 'Nuovo giro', 'aggiungi'),
    ),
  ),
  rideMap('IonCard'),
] as const satisfies readonly Definition[];

/** The catalogue of rides. */
export class GiriList extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override *onLoad(): Waiting<void> {
    this.btnAdd.visible = isStaff(this.app.Utente);
    yield* this.caricaDati();
  }
  override *onBack(): Waiting<void> {
    yield* this.caricaDati();
  }
  *caricaDati(): Waiting<void> {
    yield* loadRides(this);
  }

  componiGiro({ document: giro }: RowOf<GiriList['dmGiri']>, card: GiriList['IonCard']): void {
    const { DifficoltaCnt, cntWhipLogo } = card.Content.Container;
    colourIcons(DifficoltaCnt.Difficolta, giro);
    cntWhipLogo.visible = Boolean(giro.linkWhip);
  }
  cerca(): void {
    search(this);
  }
  svuota(): void {
    searchNothing(this);
  }

  apri(_event: unknown, { row }: InRow<GiriList['dmGiri']>): void {
    this.push('GiroDettaglio', { giro: row.document });
  }
  apriMappa(): void {
    this.push('GoogleMapGiri');
  }
  aggiungi(): void {
    this.push('GiroGestione');
  }
}
publish('GiriList', GiriList);
