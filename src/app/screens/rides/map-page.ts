import type { Checked, Only, Properties } from '../../../server/core/ui/definition.ts';
import type { MapFailure } from '../../../shared/widgets/wrappers/gmap.ts';
import { mapRequirements } from '../../../shared/widgets/requirements.ts';
import { settings } from '../../settings.ts';
import { ClubScreen } from '../screen.ts';
import { page } from '../shared/page.ts';

/** What the screens with a map have in common. */

export const requirements = { ...ClubScreen.requirements, ...mapRequirements };

/** The map takes all the room that the elements above it leave. */
export const mapPage = <
  const T extends string,
  const C extends readonly unknown[],
  const M extends Properties<'Gmap'>,
>(
  title: T,
  above: C & Checked<C>,
  map: Only<M, 'Gmap'>,
) =>
  page('IonNavBar', title, [
    {
      class: 'Container',
      name: 'FlexContainer',
      className: 'd-flex flex-column',
      style: { height: '100%' },
      children: [
        ...above,
        {
          class: 'IonText',
          name: 'Avviso',
          className: 'margin-0 text-center',
          style: { padding: '8px 16px' },
          visible: false,
        },
        {
          class: 'Gmap',
          name: 'Gmap',
          type: 'ROADMAP',
          center: settings.mapCenter,
          options: { disableDefaultUI: true },
          style: { flex: '1 1 0%', minHeight: '0' },
          ...map,
        },
      ],
    },
  ]);

/** Says something above the map; an empty text takes it away. */
export function say(
  { Avviso }: { readonly Avviso: { innerText: string; visible: boolean } },
  text: string,
): void {
  Avviso.innerText = text;
  Avviso.visible = text !== '';
}

export const isWithoutService = ({ name }: MapFailure): boolean => name === 'NoService';

export const mapFailureText = ({ location }: MapFailure): string =>
  ['initMap', 'tiles'].includes(location)
    ? 'La mappa non è disponibile, riprova più tardi.'
    : 'Il servizio delle mappe non risponde, riprova.';
