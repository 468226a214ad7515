import type { UiCommand } from '../../../shared/wire/ui-command.ts';
import { mapRequirements } from '../../../shared/widgets/requirements.ts';
import type { Example } from '../example.ts';
import { ionPage } from './screen-of.ts';

const start = { lat: 45.8214, lng: 9.7721 };
const pass = { lat: 45.8301, lng: 9.7862 };
const ask = (id: string, ...params: unknown[]): UiCommand => ({ obj: 'map', id, cnt: { params } });

const content =
  '<p><a><b>Giro dei due laghi</b></a></p><p>Ritrovo alle 8:30 <span style="color: green">●</span></p>';

/** A map, and what the server side can do on it. */
export const map: Example = {
  requirements: mapRequirements,
  elements: [
    ionPage(
      'Map',
      [],
      [
        {
          c: 'Container',
          style: { display: 'flex', flexDirection: 'column', height: '100%' },
          children: [
            {
              c: 'Container',
              children: [
                { c: 'IonButton', id: 'ride', label: 'Ride', events: ['onClick'] },
                { c: 'IonButton', id: 'line', label: 'Line', events: ['onClick'] },
                { c: 'IonButton', id: 'clear', label: 'Clear', events: ['onClick'] },
                { c: 'IonButton', id: 'search', label: 'Search', events: ['onClick'] },
              ],
            },
            {
              c: 'Gmap',
              id: 'map',
              zoom: 14,
              center: start,
              style: { flexGrow: 1 },
              events: ['onClick', 'onChange', 'onError'],
            },
          ],
        },
      ],
    ),
  ],
  answers: {
    ride: [
      ask('addMarker', 'ride', start, { animation: 'drop', title: 'Ride', infowindow: { content } }),
      ask('addMarker', 'pass', pass, { animation: 'bounce', draggable: true }),
    ],
    line: [ask('polyLine', { id: 'way', path: [start, pass], strokeColor: '#e5550c', setBounds: true })],
    clear: [ask('deleteMarkers'), ask('polyLine', { id: 'way' })],
    search: [ask('geocodeLocation', 'Bergamo', 'an id')],
  },
};
