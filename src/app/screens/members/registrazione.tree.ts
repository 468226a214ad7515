import type { Definition } from '../../../server/core/ui/definition.ts';
import { field, wideButton } from '../shared/editor.ts';
import { page } from '../shared/page.ts';
import { profileMap } from '../shared/profile-form.ts';

const checked = { _on: { onInput: 'consentiRegistrazione' } } as const;
const secret = { type: 'password', ...checked } as const;

export const tree = [
  page('IonNavlbar', 'Registrazione', [
    {
      class: 'IonList',
      name: 'IonList',
      className: 'narrow',
      children: [
        field('Nome', 'fldNome', 'Nome', checked),
        field('Cognome', 'fldCognome', 'Cognome', checked),
        field('Nick', 'fldNick', 'Nickname', checked),
        field('Email', 'fldEmail', 'E-mail', {
          type: 'email',
          _on: { onInput: 'consentiRegistrazione', onChange: 'controllaEmail' },
        }),
        field('Password', 'fldPassword', 'Password', secret),
        field('PasswordConferma', 'fldPasswordConferma', 'Conferma password', secret),
      ],
    },
    {
      class: 'Container',
      name: 'Container',
      className: 'padding narrow',
      children: [
        {
          class: 'IonButton',
          name: 'btnInformativa',
          label: 'Leggi informativa',
          iconPosition: 'left',
          className: 'margin-bottom-10',
          color: 'primary',
          block: true,
          outline: true,
          _on: { onClick: 'leggiInformativa' },
        },
        { ...wideButton('btnConferma', 'Conferma', 'primary', 'registra'), disabled: true, cmdKey: 'ENTER' },
      ],
    },
  ]),
  profileMap, // without the password: saving puts its hash in the place of what was typed
] as const satisfies readonly Definition[];
