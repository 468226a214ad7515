import type { Waiting } from '../../../shared/coroutine.ts';
import type { Below, Named } from '../../../server/core/ui/definition.ts';
import type { RemElem } from '../../../server/core/ui/rem-elem.ts';
import { inBatches } from '../../documents/batches.ts';
import type { Evento } from '../../documents/evento.ts';
import { CVDB } from '../../documents/registry.ts';
import { eventRow as shownOf, type ListRules } from '../../rules/event-row.ts';
import { vltLocation } from '../../values/club-lists.ts';
import type { ClubScreen } from '../screen.ts';
import { showJoin, takesPart } from './join.ts';

/** A coming event in a list: its day, a point on the line of time, and a box with its picture and the join button. */

/**
 * The row's elements. Lists that stand in one screen end their names with a letter of their own. A tap on the row calls
 * `apriEvento`, one on its button `partecipa`.
 */
export const eventRow = <
  const T extends string,
  const S extends string,
  const I extends string,
  const P extends string,
>(
  template: T,
  s: S,
  info: I,
  /** Shows until the event has a picture of its own. */
  picture: P,
) =>
  ({
    class: 'Container',
    name: template,
    className: 'storia-template',
    _on: { onClick: 'apriEvento' },
    children: [
      {
        class: 'Container',
        name: `DataEvento${s}`,
        className: 'storia-data',
        children: [
          { class: 'IonText', name: `Data${s}`, className: 'margin-0 font-weight-600' },
          { class: 'IonText', name: `Anno${s}`, className: 'margin-0 font-small color-vibrant' },
          {
            class: 'IonText',
            name: `lblAperto${s}`,
            className: 'margin-0 text-right color-vibrant',
            style: { fontSize: '10px' },
          },
        ],
      },
      {
        class: 'Container',
        name: `Timeline${s}`,
        className: 'timeline-cnt',
        children: [
          { class: 'Container', name: 'line', className: 'timeline' },
          { class: 'Container', name: 'bullet', className: 'timeline-bullet' },
        ],
      },
      {
        class: 'Container',
        name: `Box${s}`,
        className: 'storia-box d-flex',
        style: { padding: '10px 0' },
        children: [
          {
            class: 'Image',
            name: `Image${s}`,
            className: 'storia-img',
            src: picture,
            style: { flex: 'none', backgroundColor: '#808080', borderRadius: '6px' },
          },
          {
            class: 'Container',
            name: info,
            style: { flex: '1 1 0%', minWidth: '0', marginLeft: '10px' },
            children: [
              {
                class: 'IonText',
                name: `TitoloEvento${s}`,
                type: 'h5',
                className: 'margin-0 font-weight-600 text-nowrap color-secondary',
              },
              {
                class: 'Container',
                name: `Container${s}`,
                className: 'd-flex justify-content-between',
                children: [
                  {
                    class: 'IonText',
                    name: `txtPostiDisponibili${s}`,
                    className: 'margin-0 font-small color-vibrant',
                  },
                  {
                    class: 'IonIcon',
                    name: `IcoFacebook${s}`,
                    icon: 'camera',
                    className: 'color-vibrant',
                    visible: false,
                  },
                ],
              },
              {
                class: 'IonButton',
                name: `btnPartecipa${s}`,
                clear: true,
                size: 'medium',
                iconPosition: 'left',
                color: 'vibrant',
                className: 'margin-0 text-transform-none color-green',
                style: { padding: '0' },
                _on: { onClick: 'partecipa' },
              },
            ],
          },
        ],
      },
    ],
  }) as const;

type Parts = Named<Below<ReturnType<typeof eventRow<'Template', '', 'Info', ''>>>>;

/** The elements of a row without the letter at the end of their names. */
function partsOf(row: RemElem, letter: string): Parts {
  const all: RemElem[] = [];
  row.allElements(all);
  const named = all.map((element) => [element.name.slice(0, element.name.length - letter.length), element]);
  return Object.fromEntries(named) as Parts;
}

export interface EventList extends ListRules {
  letter: string;
  picture: string;
  /** Stands for an activity type that is not there any more. */
  unknownType: string;
}

const activityType = inBatches<string>(function* (app, codes) {
  const types = yield* CVDB.TipoAttivita.loadCollection(app, { Codice: codes });
  return new Map(types.getLoopCollection().map(({ Codice, Titolo }) => [Codice, Titolo ?? '']));
});

/** Fills a row whose title the list has filled already. */
export function* showEvent({ app }: ClubScreen, event: Evento, row: RemElem, list: EventList): Waiting<void> {
  if (!app.Utente) return; // the member has just logged out
  const parts = partsOf(row, list.letter);
  const day = app.locale.moment(event.DaData);
  parts.Image.src = CVDB.Utils.getFoto(app, event.FileFoto) || list.picture;
  parts.Data.innerText = day.format('DD/MM');
  parts.Anno.innerText = day.format('YYYY');
  parts.lblAperto.innerText = vltLocation.decodeValue(event.Location)?.n ?? '';
  parts.IcoFacebook.visible = Boolean(event.linkFacebook);
  const { txtPostiDisponibili: places, btnPartecipa } = parts;
  if (event.Prenotabile) {
    const shown = shownOf(event, event.Partecipanti.length, takesPart(app.Utente, event), list);
    showJoin(btnPartecipa, shown.join);
    places.innerText = shown.places;
  } else {
    showJoin(btnPartecipa, 'hidden');
    places.innerText = (yield* activityType(app, event.TipoAttivita)) ?? list.unknownType;
  }
}
