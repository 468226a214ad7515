import type { ScreenName } from '../screens/routes.ts';

/** The entries of the side menu, which Home's menu tab has too: the screens that they open. */
export const menuTargets = {
  Tesseramento: 'Tesseramento',
  Merchandising: 'Merchandising',
  Video: 'Video',
  Storia: 'Storia',
  Bikers: 'Bikers',
  Giri: 'GiriList',
  Bacheca: 'Bacheca',
  Info: 'Informazioni',
  Tessera: 'Tessera',
  Profilo: 'Profilo',
  Password: 'CambiaPwd',
} as const satisfies Record<string, ScreenName>;
export type MenuName = keyof typeof menuTargets;

/** Their screens load before they show anything. */
export const slowEntries: ReadonlySet<string> = new Set<MenuName>([
  'Tesseramento',
  'Merchandising',
  'Bikers',
]);

const texts = {
  Tesseramento: 'Tesseramento',
  Merchandising: 'Merchandising',
  Video: 'Video',
  Storia: 'Archivio Eventi',
  Bikers: 'Bikers',
  Giri: 'I giri',
  Bacheca: 'Bacheca',
  Info: 'Informazioni App',
  Tessera: 'Card',
  Profilo: 'Il mio profilo',
  Password: 'Cambia la password',
} as const satisfies Record<MenuName, string>;

/** A row of the menu; the screen has the method `openEntry`. */
export const menuEntry = <const N extends MenuName, const L extends string>(
  name: N,
  label: L,
  visible: boolean,
) =>
  ({
    class: 'IonItem',
    type: 'default',
    name,
    visible,
    ...(name === 'Info' && { className: 'margin-top-80' }),
    _on: { onClick: 'openEntry' },
    children: [{ class: 'IonLabel', name: label, innerText: texts[name] }],
  }) as const;
