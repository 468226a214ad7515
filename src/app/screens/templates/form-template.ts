import { publish } from '../../../server/core/namespace.ts';
import type { Definition } from '../../../server/core/ui/definition.ts';
import { clubScreen } from '../screen.ts';
import { standardPage } from './standard-page.ts';

const tree = [
  standardPage(
    'ionStdPage',
    { backButton: true },
    [
      { class: 'IonTitle', name: 'title', innerText: 'Title' },
      {
        class: 'IonButtons',
        name: 'buttons',
        children: [
          { class: 'IonButton', name: 'editButton', icon: 'create' },
          { class: 'IonButton', name: 'deleteButton', icon: 'trash' },
        ],
      },
    ],
    [{ class: 'IonList', name: 'form', className: 'ion-smart-form' }],
  ),
] as const satisfies readonly Definition[];

/** A form with buttons to edit and to delete, for screens to derive from. */
export class FormTemplate extends clubScreen(tree) {}
publish('Ion.FormTemplate', FormTemplate);
