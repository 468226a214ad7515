import { resources } from '../../resources.ts';

/** The bar of each tab: the menu, the club's name, and the tab's own buttons. */
export const header = <const B extends readonly unknown[]>(...buttons: B) =>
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
            alt: 'CVR',
            className: 'header-logo margin-auto',
            _on: { onClick: 'apriSplash' },
          },
        ],
      },
      { class: 'IonButtons', name: 'IonButtons', style: { width: '32px', order: 8 }, children: buttons },
    ],
  }) as const;

export const headerButton = <const N extends string, const I extends string, const H extends string>(
  name: N,
  icon: I,
  handler: H,
  visible: boolean,
) =>
  ({
    class: 'IonButton',
    name,
    icon,
    iconPosition: 'only',
    color: 'light',
    visible,
    _on: { onClick: handler },
  }) as const;
