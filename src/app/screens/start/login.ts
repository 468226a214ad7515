import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import { clubScreen } from '../screen.ts';

const tree = [
  {
    class: 'IonPage',
    name: 'IonPage',
    children: [
      {
        class: 'IonHeader',
        name: 'IonHeader',
        children: [
          {
            class: 'IonNavBar',
            name: 'IonNavlbar',
            color: 'primary',
            backButton: true,
            backButtonText: '<',
            children: [{ class: 'IonTitle', name: 'IonTitle', innerText: 'Login' }],
          },
        ],
      },
      {
        class: 'IonContent',
        name: 'IonContent',
        children: [
          {
            class: 'IonList',
            name: 'IonList',
            className: 'narrow',
            children: [
              {
                class: 'IonItem',
                name: 'Email',
                type: 'default',
                children: [
                  {
                    class: 'IonInput',
                    name: 'fldEmail',
                    type: 'email',
                    label: 'E-mail',
                    labelPosition: 'stacked',
                  },
                ],
              },
              {
                class: 'IonItem',
                name: 'Password',
                type: 'default',
                children: [
                  {
                    class: 'IonInput',
                    name: 'fldPassword',
                    type: 'password',
                    label: 'Password',
                    labelPosition: 'stacked',
                  },
                ],
              },
            ],
          },
          {
            class: 'Container',
            name: 'Container',
            className: 'padding narrow',
            children: [
              {
                class: 'IonButton',
                name: 'btnLogin',
                label: 'Accedi',
                color: 'primary',
                block: true,
                round: true,
                _on: { onClick: 'logIn' },
              },
              {
                class: 'IonText',
                name: 'lblPasswordDimenticata',
                type: 'p',
                alignment: 'center',
                innerText: 'Password dimenticata?',
                className: 'margin-top-30',
                style: { textDecoration: 'underline' },
                _on: { onClick: 'recoverPassword' },
              },
            ],
          },
          {
            class: 'Container',
            name: 'PasswordCnt',
            visible: false,
            children: [
              {
                class: 'Link',
                name: 'pwdDimenticata',
                innerText: 'hai dimenticato la password?',
                className: 'color-white',
                _on: { onClick: 'recoverPassword' },
              },
            ],
          },
        ],
      },
    ],
  },
] as const satisfies readonly Definition[];

export class Login extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override onLoad(): void {
    this.btnLogin.debouncingTimeout = 2000;
  }
  *logIn(): Waiting<void> {
    const email = String(this.fldEmail.value ?? '').toLowerCase();
    const password = String(this.fldPassword.value ?? '').trim();
    yield* this.app.startLogin(email, password);
  }
  recoverPassword(): void {
    this.push('RecuperoPassword');
  }
}
publish('Login', Login);
