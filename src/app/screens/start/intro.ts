import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import { resources } from '../../resources.ts';
import { clubScreen } from '../screen.ts';
import { wideButton } from '../shared/editor.ts';

const tree = [
  {
    class: 'IonPage',
    name: 'IonPage',
    children: [
      {
        class: 'IonContent',
        name: 'IonContent',
        className: 'bg-intro',
        noBounce: true,
        children: [
          {
            class: 'Container',
            name: 'Container',
            className: 'intro',
            children: [
              { class: 'Image', name: 'LogoCVR', className: 'intro-logo', src: resources['CVR-Full-color'] },
              // The two buttons have each other's names.
              {
                ...wideButton('btnLogin', 'Registrati', 'primary', 'signUp'),
                style: { width: '75%', margin: '0 auto' },
              },
              { ...wideButton('btnRegistrati', 'Login', 'primary', 'logIn'), clear: true },
            ],
          },
        ],
      },
    ],
  },
] as const satisfies readonly Definition[];

/** What a visitor sees first. */
export class Intro extends clubScreen(tree) implements HandlersOf<typeof tree> {
  signUp(): void {
    this.push('Registrazione');
  }
  logIn(): void {
    this.push('Login');
  }
}
publish('Intro', Intro);
