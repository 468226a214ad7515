import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import { clubScreen } from '../screen.ts';
import { field, wideButton } from '../shared/editor.ts';
import { page } from '../shared/page.ts';

const tree = [
  page('IonNavlbar', 'Login', [
    {
      class: 'IonList',
      name: 'IonList',
      className: 'narrow',
      children: [
        field('Email', 'fldEmail', 'E-mail', { type: 'email' }),
        field('Password', 'fldPassword', 'Password', { type: 'password' }),
      ],
    },
    {
      class: 'Container',
      name: 'Container',
      className: 'padding narrow',
      children: [
        { ...wideButton('btnLogin', 'Accedi', 'primary', 'logIn'), cmdKey: 'ENTER' },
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
  ]),
] as const satisfies readonly Definition[];

export class Login extends clubScreen(tree) implements HandlersOf<typeof tree> {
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
