import type * as Properties from '../../shared/widgets/md/progress.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import { when, type Look } from '../ui/class-words.ts';
import { componentsOf } from './kit.ts';
import type { Place } from './place.ts';
import { styled } from './plain.ts';

const bar: Look<Properties.MDProgress, Place> = {
  styling: ['indeterminate'],
  kept: ['progress', 'buffer'],
  words: ['mdl-progress mdl-js-progress', when('indeterminate', 'mdl-progress__indeterminate')],
};

export class MDProgress extends styled(Element, bar, 'div') {
  declare progress?: number | null;
  declare buffer?: number | null | undefined;

  override build(definition: WidgetDefinition): void {
    super.build(definition);
    this.buffer ||= undefined; // the kit begins with a full one
    this.showValues();
  }
  override updateElement(set: PropertySet): void {
    super.updateElement(set);
    this.showValues();
  }

  /**
   * The kit takes no progress while the bar is indeterminate, so it is told again afterwards. A column without a value brings null,
   * with which the bar of the row before would stay.
   */
  private showValues(): void {
    const { progress, buffer } = this;
    const { MaterialProgress: kit } = componentsOf(this.domObj);
    if (progress !== undefined) kit?.setProgress(progress ?? 0);
    if (buffer !== undefined) kit?.setBuffer(buffer ?? 100);
  }
}

const spinner: Look<Properties.MDSpinner, Place> = {
  styling: ['singleColor'],
  kept: ['active'],
  words: ['mdl-spinner mdl-js-spinner', when('singleColor', 'mdl-spinner--single-color')],
};

export class MDSpinner extends styled(Element, spinner, 'div') {
  declare active?: boolean;

  override updateElement(set: PropertySet): void {
    super.updateElement(set);
    this.domObj.classList.toggle('is-active', Boolean(this.active));
  }
}
publish({ MDProgress, MDSpinner });
