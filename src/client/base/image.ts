import type { TriggeredAnimation } from '../../shared/wire/animation.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import { takeEvent } from '../ui/events.ts';
import { later } from '../runtime/element/owned.ts';
import { noteMissing } from '../ui/missing-picture.ts';
import { reachClicks } from '../ui/reach.ts';
import { report } from '../ui/report.ts';
import { awaitLoad, hasLoadAnimation, playLoad, prepareLoad } from './load-animation.ts';

/** What comes sooner, from the page's cache, shows without an animation. Milliseconds. */
const soon = 50;

export class Image extends Element {
  declare domObj: HTMLImageElement;
  declare sendLoad?: boolean;
  /** Set while the image may still come from the cache. */
  declare stopWaiting?: (() => void) | undefined;

  override build(definition: WidgetDefinition): void {
    const node = document.createElement('img');
    node.alt = ''; // without a text it is an ornament
    noteMissing(this, node);
    this.create(node, definition);
  }

  override updateElement(set: PropertySet): void {
    this.purgeMyProp(set);
    for (const side of ['width', 'height']) if (set[side] === '') delete set[side];
    if (set['alt'] === null) set['alt'] = ''; // without the attribute screen readers would say the file's name
    const { src } = set;
    delete set['src'];
    super.updateElement(set); // may bring the animation with which this very address loads
    if (src === undefined) return;
    this.stopWaiting?.();
    this.stopWaiting = undefined;
    if (!src) {
      this.domObj.removeAttribute('src');
      return;
    }
    if (hasLoadAnimation(this)) {
      this.stopWaiting = later(this, soon, () => {
        this.stopWaiting = undefined;
        prepareLoad(this);
      });
    }
    super.updateElement({ src });
    if (this.domObj.complete && this.sendLoad) this.reportLoad();
  }

  override attachEvents(names?: string[]): void {
    if (takeEvent(names, 'onLoad')) {
      this.sendLoad = true;
      this.domObj.onload = (event) => this.reportLoad(event);
    }
    reachClicks(this.domObj, names);
    super.attachEvents(names);
  }
  private reportLoad(event?: Event): void {
    const content = this.saveEvent(event);
    const sizes = ['width', 'height', 'naturalWidth', 'naturalHeight'];
    report(this, sizes, { id: 'onLoad', listened: true, content });
  }

  override attachAnimations(definitions: (TriggeredAnimation | string)[]): void {
    super.attachAnimations(definitions);
    awaitLoad(this);
  }
  override onAnimationTrigger(event: Event | undefined, trigger: string): void {
    if (trigger !== 'load') super.onAnimationTrigger(event, trigger);
    else if (this.stopWaiting) {
      this.stopWaiting();
      this.stopWaiting = undefined;
    } else if (this.animate !== false) playLoad(this);
  }
}
publish({ Image });
