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
                class: 'IonButton',
                name: 'btnLogin',
                label: 'Registrati',
                color: 'primary',
                block: true,
                round: true,
                style: { width: '75%', margin: '0 auto' },
                _on: { onClick: 'signUp' },
              },
              {
                class: 'IonButton',
                name: 'btnRegistrati',
                label: 'Login',
                color: 'primary',
                block: true,
                clear: true,
                _on: { onClick: 'logIn' },
              },
            ],
          },
        ],
      },
    ],
  },
] as const satisfies readonly Definition[];

/** What a visitor sees first. */
export class Intro extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override onLoad(): void {
    for (const button of [this.btnLogin, this.btnRegistrati]) button.debouncingTimeout = 2000;
  }
  signUp(): void {
    this.push('Registrazione');
  }
  logIn(): void {
    this.push('Login');
  }
}
publish('Intro', Intro);
