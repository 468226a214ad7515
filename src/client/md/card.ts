/*
 * Builds the sections of a card, whose kind, border and growth become classes. An update takes the
 * text first, then makes the classes, and leaves the rest to the container. The text is written
 * again when either it or the look has changed, because the kind of section decides which node
 * holds it.
 */
import type * as Properties from '../../shared/widgets/md/buttons.ts';
import { Container } from '../base/container/container.ts';
import type { PropertySet, WidgetDefinition } from '../runtime/element/element.ts';
import { writeText } from '../runtime/element/properties.ts';
import { publish } from '../runtime/namespace.ts';
import { ending, takeFields, when, type Look } from '../ui/class-words.ts';
import { make } from '../ui/make.ts';
import { applyLook, upgraded } from './helper.ts';
import type { Place } from './place.ts';

const section: Look<Properties.MDCardSection, Place> = {
  styling: ['secType', 'border', 'expand'],
  words: [
    ending('mdl-card__', 'secType'),
    when('border', 'mdl-card--border'),
    when('expand', 'mdl-card--expand'),
  ],
};

export class MDCardSection extends Container {
  declare secType?: Properties.MDCardSection['secType'];
  declare innerText?: string;
  /** Holds the text of a title. */
  declare titleObj?: HTMLElement | undefined;

  override build(definition: WidgetDefinition): void {
    super.build(definition);
    upgraded(this);
  }
  override updateElement(set: PropertySet): void {
    // Both calls stand before the test, since joining them with an "or" there would skip the look
    // whenever a text came.
    const hasText = takeFields(this, set, ['innerText']);
    const hasLook = applyLook(this, set, section);
    if ((hasText || hasLook) && this.innerText !== undefined) this.showText(this.innerText);
    super.updateElement(set);
  }

  /** A title's text stands beside the children; any other takes their place. */
  private showText(text: string): void {
    if (this.secType !== 'title') {
      // The text takes the place of the span, so the span is forgotten; a later turn to 'title'
      // makes a new one.
      this.titleObj = undefined;
      writeText(this.domObj, text);
      return;
    }
    if (!this.titleObj) {
      this.domObj.replaceChildren(...this.domObj.querySelectorAll(':scope > :not(br)')); // a text of another kind goes
      this.titleObj = make('span', 'mdl-card__title-text');
      this.domObj.append(this.titleObj);
    }
    this.titleObj.innerText = text;
  }
}
publish({ MDCardSection });
