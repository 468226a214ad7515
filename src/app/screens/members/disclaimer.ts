import type { Waiting } from '../../../shared/coroutine.ts';
import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import type { Routes } from '../routes.ts';
import { clubScreen } from '../screen.ts';
import { saveOrTell } from '../../popups/dialogs.ts';
import { wideButton } from '../shared/editor.ts';
import { page } from '../shared/page.ts';
import { terms } from './disclaimer-text.ts';

const tree = [
  page('IonNavBar', 'Disclaimer', [
    {
      class: 'Container',
      name: 'InfoContainer',
      className: 'padding text-center narrow',
      innerText:
        'Per proseguire è necessario accettare il Disclaimer e le condizioni di utilizzo sotto riportate',
      children: [{ class: 'IonText', name: 'info', className: 'margin-0' }],
    },
    { class: 'Container', name: 'Text', className: 'font-small padding-horizontal narrow', innerHTML: terms },
    {
      class: 'Container',
      name: 'DisContainer',
      className: 'padding narrow',
      children: [wideButton('btnAccetta', 'Accetta e prosegui', 'primary', 'accetta')],
    },
  ]),
] as const satisfies readonly Definition[];

/** The terms of the club's rides: to be accepted, or with a way back only to be read. */
export class Disclaimer extends clubScreen(tree) implements HandlersOf<typeof tree> {
  override onLoad({ backbutton = false }: Routes['Disclaimer'] = {}): void {
    this.IonNavBar.backButton = backbutton;
    this.InfoContainer.visible = this.btnAccetta.visible = !backbutton;
  }
  *accetta(): Waiting<void> {
    if (yield* saveOrTell(this.app, this.member, { Disclaimer: true })) this.push('Home', { remove: 999 });
  }
}
publish('Disclaimer', Disclaimer);
