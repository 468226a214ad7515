import type { MDButton as Properties } from '../../shared/widgets/md/buttons.ts';
import { Button } from '../base/button.ts';
import type { PropertySet, WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import { ending, when, type Look } from '../ui/class-words.ts';
import { applyLook, showIcon, upgraded } from './helper.ts';
import type { Place } from './place.ts';

const look: Look<Properties, Place> = {
  styling: ['btnType', 'color'],
  words: [
    'mdl-button mdl-js-button',
    ({ btnType }) => btnType === 'mini-fab' && 'mdl-button--fab',
    ending('mdl-button--', 'btnType'),
    when('color', 'mdl-button--colored'),
    ({ color }) => color && `mdl-${color === 'primary' || color === 'accent' ? 'button' : 'color'}--${color}`,
    (_, { footer, inSection }) => inSection && `mdl-${footer}-footer__social-btn`,
  ],
};

export class MDButton extends Button {
  declare icon?: string;
  declare iconObj?: HTMLElement | undefined;

  override build(definition: WidgetDefinition): void {
    super.build(definition);
    upgraded(this);
  }
  override updateElement(set: PropertySet): void {
    if (applyLook(this, set, look)) showIcon(this);
    super.updateElement(set);
  }
}
publish({ MDButton });
