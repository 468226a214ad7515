import type { TriggeredAnimation } from '../../shared/wire/animation.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { isMasked } from '../runtime/element/masking.ts';
import { owned } from '../runtime/element/owned.ts';
import { publish } from '../runtime/namespace.ts';
import { isScript } from '../runtime/element/script-address.ts';
import { awaitLoad, playLoad, prepareLoad } from './load-animation.ts';

/** A page inside the screen. */
export class Iframe extends Element {
  declare domObj: HTMLIFrameElement;

  override build(definition: WidgetDefinition): void {
    this.create(document.createElement('iframe'), definition);
    owned(this, () => this.domObj.blur()); // or the whole page would lose the focus with it
  }

  override updateElement(set: PropertySet): void {
    this.purgeMyProp(set);
    const src = set['src'] as string | undefined;
    if (src) delete set['src'];
    super.updateElement(set);
    if (!src) return;
    prepareLoad(this);
    if (isMasked(this, 'src')) this.handleDS('src', set);
    this.domObj.src = isScript(this, src) ? '' : src; // never made absolute
  }

  override attachAnimations(definitions: (TriggeredAnimation | string)[]): void {
    super.attachAnimations(definitions);
    awaitLoad(this);
  }
  override onAnimationTrigger(event: Event | undefined, trigger: string): void {
    if (trigger !== 'load') super.onAnimationTrigger(event, trigger);
    else if (this.animate !== false) playLoad(this);
  }
}
publish({ Iframe });
