import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import { resources } from '../../resources.ts';
import { clubScreen } from '../screen.ts';

const tree = [
  {
    class: 'IonPage',
    name: 'IonPage',
    children: [
      {
        class: 'IonHeader',
        name: 'IonHeader',
        children: [{ class: 'IonToolbar', name: 'IonToolbar', color: 'dark' }],
      },
      {
        class: 'IonContent',
        name: 'IonContent',
        className: 'view-login',
        _on: { onClick: 'leave' },
        children: [
          {
            class: 'Container',
            name: 'newContainer',
            className: 'splash text-center',
            children: [
              {
                class: 'Image',
                name: 'Logo',
                className: 'header-logo margin-auto',
                src: resources['CVR-Full-color'],
              },
              {
                class: 'IonText',
                name: 'newIonText',
                type: 'h1',
                alignment: 'center',
                innerHTML: '“Palestra” per la Mountain Bike (MTB) nel centro Italia.',
              },
            ],
          },
        ],
      },
    ],
  },
] as const satisfies readonly Definition[];

/** The club's logo and motto, until somebody touches them. */
export class Splash extends clubScreen(tree) implements HandlersOf<typeof tree> {
  leave(): void {
    this.pop();
  }
}
publish('Splash', Splash);
