import { publish } from '../../../server/core/namespace.ts';
import type { Definition } from '../../../server/core/ui/definition.ts';
import { clubScreen } from '../screen.ts';
import { standardPage } from './standard-page.ts';

const tree = [
  standardPage(
    'IonStdPage',
    { backButton: true },
    [{ class: 'IonTitle', name: 'title', innerText: 'Title' }],
    [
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
  ),
] as const satisfies readonly Definition[];

/** A list with a floating button, for screens to derive from. */
export class Template extends clubScreen(tree) {}
publish('Ion.Template', Template);
