/*
 * Turns a button's properties into the kit's class names and keeps its icon in step with them, on
 * top of the base button.
 */
import type { MDButton as Properties } from '../../shared/widgets/md/buttons.ts';
import { Button } from '../base/button.ts';
import type { PropertySet } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import { ending, when, type Look } from '../ui/class-words.ts';
import { showIcon } from './helper.ts';
import type { Place } from './place.ts';
import { styled } from './plain.ts';

/**
 * A colour takes one of two prefixes: 'accent' gives mdl-button--accent, while 'teal' gives
 * mdl-color--teal.
 */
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

export class MDButton extends styled(Button, look) {
  declare icon?: string;
  declare iconObj?: HTMLElement | undefined;

  override updateElement(set: PropertySet): void {
    super.updateElement(set);
    // Runs last, since the inherited update may put a new text where the icon's node stood.
    showIcon(this);
  }
}
publish({ MDButton });
