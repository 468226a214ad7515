import { publish } from '../../../server/core/namespace.ts';
import type { Definition, HandlersOf } from '../../../server/core/ui/definition.ts';
import { vltViewApertura } from '../../values/club-lists.ts';
import type { Routes } from '../routes.ts';
import { clubScreen } from '../screen.ts';
import { wideButton } from '../shared/editor.ts';
import { privacyText } from './privacy-text.ts';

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
            name: 'IonToolbar',
            color: 'primary',
            menuButton: false,
            _on: { onBackButton: 'stay' },
            children: [{ class: 'IonTitle', name: 'IonTitle', innerText: 'Informativa' }],
          },
        ],
      },
      {
        class: 'IonContent',
        name: 'IonContent',
        padding: 'padding',
        children: [
          {
            class: 'Container',
            name: 'cntTesti',
            className: 'narrow',
            children: [{ class: 'IonText', name: 'lblTestoInformativa', type: 'p' }],
          },
          {
            ...wideButton('btnAccettoInformativa', 'ACCETTO', 'primary', 'accept'),
            className: 'margin-bottom-30 narrow',
          },
        ],
      },
    ],
  },
] as const satisfies readonly Definition[];

const openers = { [vltViewApertura.Registrazione]: 'Registrazione', [vltViewApertura.Home]: 'Home' } as const;

/** The notice on personal data. Whoever opens it as its owner hears that it was accepted. */
export class InformativaPrivacy extends clubScreen(tree) implements HandlersOf<typeof tree> {
  declare strViewApertura: Routes['InformativaPrivacy']['view'];

  override onLoad(options?: Routes['InformativaPrivacy']): void {
    this.strViewApertura = options?.view;
    this.lblTestoInformativa.innerHTML = privacyText;
  }
  override onBack(): void {
    this.app.showLoadingPopup(false, '');
  }
  accept(): void {
    const { strViewApertura: opener } = this;
    if (opener) this.pop(openers[opener], { informativa: true });
  }
  /** There is no way around the notice. */
  stay(): void {}
}
publish('InformativaPrivacy', InformativaPrivacy);
