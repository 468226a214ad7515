import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf, Properties } from '../../../server/core/ui/definition.ts';
import { clubScreen } from '../screen.ts';
import { standardPage } from './standard-page.ts';

const field = <const I extends string, const F extends string>(
  item: I,
  name: F,
  properties: Omit<Properties<'IonInput'>, 'name'>,
) =>
  ({
    class: 'IonItem',
    type: 'default',
    name: item,
    children: [{ class: 'IonInput', name, labelPosition: 'hidden', ...properties }],
  }) as const;

const tree = [
  standardPage(
    'ionStdPage',
    {},
    [{ class: 'IonTitle', name: 'title', innerText: 'Login' }],
    [
      {
        class: 'Container',
        name: 'div',
        className: 'login-bar',
        children: [
          {
            class: 'Container',
            name: 'topContentBox',
            children: [
              {
                class: 'Container',
                name: 'logoCnt',
                className: 'logo-ctn',
                children: [
                  {
                    class: 'Container',
                    name: 'logoBox',
                    className: 'logo-Box',
                    style: { textAlign: 'center' },
                    children: [{ class: 'Image', name: 'logo' }],
                  },
                ],
              },
            ],
          },
          {
            class: 'IonList',
            name: 'list',
            children: [
              field('useritem', 'usernameFld', { label: 'Username', placeholder: 'Username' }),
              field('passworditem', 'passwordFld', {
                type: 'password',
                label: 'Password',
                placeholder: 'Password',
              }),
              field('confirmPassworditem', 'confirmPasswordFld', {
                type: 'password',
                label: 'Password',
                placeholder: 'Confirm password',
              }),
              {
                class: 'IonItem',
                type: 'default',
                name: 'autologinitem',
                children: [
                  { class: 'IonCheckbox', name: 'autologinCheck' },
                  { class: 'IonLabel', name: 'autologinLabel', innerText: 'Remember me' },
                ],
              },
            ],
          },
          {
            class: 'Container',
            name: 'buttonCnt',
            children: [
              {
                class: 'IonButton',
                name: 'loginButton',
                label: 'LOGIN',
                block: true,
                size: 'medium',
                _on: { onClick: 'check' },
              },
            ],
          },
        ],
      },
    ],
  ),
] as const satisfies readonly Definition[];

/** A login form, for screens to derive from: they bring the login itself. */
export class LoginTemplate extends clubScreen(tree) implements HandlersOf<typeof tree> {
  /** The form is for new users, who type their password twice. */
  declare signup?: boolean;

  override onLoad(): void {
    this.usernameFld.focus();
  }
  check(): void {
    const { usernameFld, passwordFld, confirmPasswordFld } = this;
    const empty = [usernameFld, passwordFld].find(({ value }) => !value);
    if (empty) empty.focus();
    else if (this.signup && confirmPasswordFld.value !== passwordFld.value) {
      confirmPasswordFld.focus();
      confirmPasswordFld.errorText = 'Password does not match';
    }
  }
  doLogin(): void {}
}
publish('Ion.Login', LoginTemplate);
