import type * as Properties from '../../shared/widgets/md/progress.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import { when, type Look } from '../ui/class-words.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { make } from '../ui/make.ts';
import { applyLook, upgraded } from './helper.ts';
import { componentsOf } from './kit.ts';
import type { Place } from './place.ts';

const bar: Look<Properties.MDProgress, Place> = {
  styling: ['indeterminate'],
  words: ['mdl-progress mdl-js-progress', when('indeterminate', 'mdl-progress__indeterminate')],
};

const values: PropertyTable<MDProgress, Properties.MDProgress> = {
  progress(widget, progress) {
    widget.progress = progress;
    widget.showProgress();
  },
  buffer(widget, buffer) {
    widget.buffer = buffer;
    componentsOf(widget.domObj).MaterialProgress?.setBuffer(buffer);
  },
};

export class MDProgress extends Element {
  declare progress?: number;
  declare buffer?: number;

  override build(definition: WidgetDefinition): void {
    this.create(make('div'), definition);
    upgraded(this);
    this.showProgress();
    if (this.buffer) componentsOf(this.domObj).MaterialProgress?.setBuffer(this.buffer);
  }
  override updateElement(set: PropertySet): void {
    const styled = applyLook(this, set, bar);
    consume(this, set, values);
    if (styled) this.showProgress();
    super.updateElement(set);
  }
  override createChildren(): void {}

  /** The kit takes none while the bar is indeterminate. */
  showProgress(): void {
    const { progress } = this;
    if (progress !== undefined) componentsOf(this.domObj).MaterialProgress?.setProgress(progress);
  }
}

const spinner: Look<Properties.MDSpinner, Place> = {
  styling: ['singleColor'],
  kept: ['active'],
  words: ['mdl-spinner mdl-js-spinner', when('singleColor', 'mdl-spinner--single-color')],
};

export class MDSpinner extends Element {
  declare active?: boolean;

  override build(definition: WidgetDefinition): void {
    this.create(make('div'), definition);
    upgraded(this);
  }
  override updateElement(set: PropertySet): void {
    applyLook(this, set, spinner);
    this.domObj.classList.toggle('is-active', Boolean(this.active));
    super.updateElement(set);
  }
  override createChildren(): void {}
}
publish({ MDProgress, MDSpinner });
