import { publish } from '../../../server/core/namespace.ts';
import type { Definition } from '../../../server/core/ui/definition.ts';
import { clubScreen } from '../screen.ts';

const tree = [
  {
    class: 'IonPage',
    name: 'IonStdPage',
    children: [
      {
        class: 'IonHeader',
        name: 'header',
        children: [
          {
            class: 'IonNavBar',
            name: 'navbar',
            backButton: true,
            children: [{ class: 'IonTitle', name: 'title', innerText: 'Title' }],
          },
        ],
      },
      {
        class: 'IonFooter',
        name: 'footer',
        children: [
          {
            class: 'IonButton',
            name: 'fab',
            icon: 'add',
            iconPosition: 'only',
            fab: 'bottom',
            fabAlignment: 'right',
          },
        ],
      },
      {
        class: 'IonContent',
        name: 'content',
        children: [
          {
            class: 'IonList',
            name: 'list',
            children: [
              {
                class: 'IonItem',
                name: 'item',
                type: 'default',
                children: [{ class: 'IonLabel', name: 'label', innerText: 'List item' }],
              },
            ],
          },
        ],
      },
    ],
  },
] as const satisfies readonly Definition[];

/** A list with a floating button, for screens to derive from. */
export class Template extends clubScreen(tree) {}
publish('Ion.Template', Template);
