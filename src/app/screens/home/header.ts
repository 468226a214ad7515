import type { Checked } from '../../../server/core/ui/definition.ts';
import { resources } from '../../resources.ts';
import { settings } from '../../settings.ts';
import { barButton } from '../shared/editor.ts';

/** The bar of each tab: the menu, the club's name, and the tab's own buttons. */
const bar = <const B extends readonly unknown[]>(buttons: B) =>
  ({
    class: 'IonNavBar',
    name: 'IonToolbar',
    color: 'primary',
    menuButton: true,
    _on: { onMenuButton: 'apriMenu' },
    children: [
      {
        class: 'Container',
        tag: 'ion-title',
        name: 'IonTitle',
        className: 'text-center',
        style: { pointerEvents: 'auto' },
        children: [
          {
            class: 'Image',
            name: 'Logo',
            src: resources['CVR-Text'],
            alt: settings.club.shortName,
            className: 'header-logo margin-auto',
            _on: { onClick: 'apriSplash' },
          },
        ],
      },
      { class: 'IonButtons', name: 'IonButtons', style: { minWidth: '32px', order: 8 }, children: buttons },
    ],
  }) as const;

/** The page of a tab: the bar with the tab's buttons, what else stands above the content, and the content. */
export const tabPage = <
  const B extends readonly unknown[],
  const C extends readonly unknown[],
  const A extends readonly unknown[],
>(
  buttons: B & Checked<B>,
  content: C & Checked<C>,
  ...aboveContent: A & Checked<A>
) =>
  ({
    class: 'IonPage',
    name: 'IonPage',
    children: [
      { class: 'IonHeader', name: 'IonHeader', children: [bar(buttons), ...aboveContent] },
      { class: 'IonContent', name: 'IonContent', children: content },
    ],
  }) as const;

/** Stands in the bar for staff alone. */
export const addButton = <const N extends string, const H extends string>(
  name: N,
  label: string,
  handler: H,
) => ({ ...barButton(name, 'add-circle', label, handler), visible: false }) as const;
