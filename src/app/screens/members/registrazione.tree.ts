import type { Definition } from '../../../server/core/ui/definition.ts';
import { Utente } from '../../documents/utente.ts';
import { page } from '../shared/page.ts';

const field = <const I extends string, const F extends string>(name: I, input: F, label: string, type = '') =>
  ({
    class: 'IonItem',
    name,
    children: [
      {
        class: 'IonInput',
        name: input,
        label,
        labelPosition: 'stacked',
        ...(type && { type }),
        _on: { onInput: 'consentiRegistrazione' },
      },
    ],
  }) as const;

export const tree = [
  page('IonNavlbar', 'Registrazione', [
    {
      class: 'IonList',
      name: 'IonList',
      className: 'narrow',
      children: [
        field('Nome', 'fldNome', 'Nome'),
        field('Cognome', 'fldCognome', 'Cognome'),
        field('Nick', 'fldNick', 'Nickname'),
        {
          class: 'IonItem',
          name: 'Email',
          children: [
            {
              class: 'IonInput',
              name: 'fldEmail',
              label: 'E-mail',
              labelPosition: 'stacked',
              type: 'email',
              _on: { onInput: 'consentiRegistrazione', onChange: 'controllaEmail' },
            },
          ],
        },
        field('Password', 'fldPassword', 'Password', 'password'),
        field('PasswordConferma', 'fldPasswordConferma', 'Conferma password', 'password'),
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
        {
          class: 'IonButton',
          name: 'btnConferma',
          label: 'Conferma',
          color: 'primary',
          block: true,
          round: true,
          disabled: true,
          _on: { onClick: 'registra' },
        },
      ],
    },
  ]),
  {
    class: 'Collection',
    name: 'dmUtente',
    of: () => Utente,
    // Not the password: saving puts its hash in the place of what was typed.
    fills: {
      'fldNome.value': 'Nome',
      'fldCognome.value': 'Cognome',
      'fldNick.value': 'NickName',
      'fldEmail.value': 'Email',
    },
  },
] as const satisfies readonly Definition[];
