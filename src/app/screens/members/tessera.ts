import { encodeMarkup } from '../../../shared/markup.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition } from '../../../server/core/ui/definition.ts';
import { resources } from '../../resources.ts';
import { settings } from '../../settings.ts';
import { clubScreen } from '../screen.ts';
import { page } from '../shared/page.ts';

const line = <const N extends string>(name: N) =>
  ({ class: 'IonText', name, className: 'margin-0 text-nowrap color-dark' }) as const;

const card = {
  class: 'IonCard',
  name: 'cardTessera',
  className: 'tessera-morvisco',
  style: { margin: '16px auto' },
  children: [
    {
      class: 'IonCardSection',
      name: 'CardContent',
      type: 'content',
      className: 'tessera-morvisco-bg',
      style: { height: '100%' },
      children: [
        {
          class: 'Container',
          name: 'cntTitolo',
          className: 'text-center',
          children: [
            {
              class: 'IonText',
              name: 'txtTitolo',
              type: 'h3',
              className: 'color-dark',
              style: { margin: '0 0 12px', letterSpacing: '5px' },
              innerText: `${settings.club.group.toUpperCase()} CARD`,
            },
          ],
        },
        {
          class: 'Container',
          name: 'cntInfoProfilo',
          className: 'tessera-profilo',
          children: [
            {
              class: 'Container',
              name: 'cntAvatar',
              className: 'tessera-avatar bg-size-cover bg-pos-center',
              style: { backgroundImage: `url('${resources['avatar-tessera-default']}')` },
            },
            {
              class: 'Container',
              name: 'cntDati',
              className: 'tessera-dati',
              style: { minWidth: '0', marginLeft: '12px' },
              children: [line('txtNome'), line('txtCognome'), line('txtNickName')],
            },
          ],
        },
        {
          class: 'Container',
          name: 'cntNumTessera',
          className: 'tessera-numero d-flex justify-content-between',
          style: { minWidth: '90px', fontSize: '10px' },
          children: [
            { class: 'IonText', name: 'lblTessera', type: 'span', innerText: 'TESSERA N. ' },
            { class: 'IonText', name: 'txtNumTessera', type: 'span' },
          ],
        },
      ],
    },
  ],
} as const;

const notice = [
  `Il gruppo ${encodeMarkup(settings.club.group)} non è un’associazione sportiva e non ha scopo di lucro.`,
  'È un gruppo di amici con interessi comuni, in cui ognuno è responsabile di sé stesso e partecipa liberamente.',
  'Questa tessera virtuale è gratuita e non ha alcun valore assicurativo o sportivo.',
];

const tree = [
  page('IonNavlbar', 'Tessera', [
    card,
    {
      class: 'Container',
      name: 'cntTestoIntro',
      className: 'padding narrow',
      children: [
        {
          class: 'Container',
          name: 'txtIntro',
          className: 'font-small text-center',
          innerHTML: notice.join('<br>'),
        },
      ],
    },
  ]),
] as const satisfies readonly Definition[];

/** The member's virtual card. */
export class Tessera extends clubScreen(tree) {
  override onLoad(): void {
    const { member } = this;
    if (member.Fototessera) this.cntAvatar.style['backgroundImage'] = member.getFototessera();
    this.txtNome.innerText = member.Nome;
    this.txtCognome.innerText = member.Cognome;
    this.txtNickName.innerText = member.NickName;
    this.txtNumTessera.innerText = String(member.Tessera ?? '');
  }
}
publish('Tessera', Tessera);
