import { publish } from '../../../server/core/namespace.ts';
import type { Definition } from '../../../server/core/ui/definition.ts';
import { clubScreen } from '../screen.ts';
import { standardPage } from './standard-page.ts';

const tree = [
  standardPage(
    'IonStdPage',
    { noBorderBottom: true, menuButton: true },
    [
      { class: 'IonTitle', name: 'title' },
      {
        class: 'IonButtons',
        name: 'buttons',
        children: [{ class: 'IonButton', name: 'btnAdd', icon: 'add' }],
      },
    ],
    [
      {
        class: 'IonList',
        name: 'list',
        className: 'smart-list-template-list',
        children: [
          {
            class: 'IonItem',
            name: 'item',
            type: 'default',
            detail: 'none',
            children: [{ class: 'IonLabel', name: 'label' }],
          },
        ],
      },
    ],
  ),
  { class: 'DataMap', name: 'dmList' },
] as const satisfies readonly Definition[];

/** A list with a button to add, for screens to derive from. */
export class ListTemplate extends clubScreen(tree) {}
publish('Ion.ListTemplate', ListTemplate);
