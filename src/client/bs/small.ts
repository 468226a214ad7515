/*
 * Three widgets are built on the kit's classes and then published by name: a message, a progress
 * bar and an inset box. Each has a table that turns properties into class words. The message and
 * the bar hand each property set to applyLook first, then to the inherited update, and last mend
 * the inner nodes that depend on the result.
 */
import type * as Properties from '../../shared/widgets/bs/content.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { isMasked } from '../runtime/element/masking.ts';
import { applyVisibility } from '../runtime/element/visibility.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { ending, when, wordsOf, type Look } from '../ui/class-words.ts';
import { make } from '../ui/make.ts';
import { changeOf } from '../ui/report.ts';
import { Box } from './box.ts';
import { applyLook, styled } from './helper.ts';
import { onKit } from './kit.ts';
import { makeCross } from './nodes.ts';
import type { Place } from './place.ts';

/**
 * Without a type the message is an info one: a dismissible message with no type gets "alert
 * alert-info alert-dismissible".
 */
const alert: Look<Properties.BSAlert, Place> = {
  styling: ['type', 'dismissible'],
  words: ['alert', ({ type }) => `alert-${type || 'info'}`, when('dismissible', 'alert-dismissible')],
};

/** A coloured message in the page, which the user may close. */
export class BSAlert extends Box {
  declare dismissible?: boolean;
  declare cross?: HTMLElement;

  override build(definition: WidgetDefinition): void {
    super.build(definition);
    onKit(this.domObj, 'close.bs.alert', (event) => {
      event.preventDefault(); // the kit would take it away for good, and with it the place of what comes beside it
      applyVisibility(this, false);
      Client.mainFrame.sendEvents([changeOf(this, 'visible', false)]); // or the screen could not show it again
    });
  }
  override updateElement(set: PropertySet): void {
    applyLook(this, set, alert);
    super.updateElement(set);
    // This has to follow the inherited update, which may replace the content. The cross is made
    // once and kept, so after a new text the same node is put back.
    if (!this.dismissible) this.cross?.remove();
    // A new text has wiped it out.
    else if (!this.cross?.parentNode) this.domObj.append((this.cross ??= makeCross('alert')));
  }
}

const progress: Look<Properties.BSProgress, Place> = {
  styling: ['type', 'hasLabel', 'striped', 'active'],
  words: ['progress'],
};
/**
 * These words go to the inner node: type "danger" with striped gives "progress-bar
 * progress-bar-danger progress-bar-striped".
 */
const bar: Look<Properties.BSProgress> = {
  words: [
    'progress-bar',
    ending('progress-bar-', 'type'),
    when('striped', 'progress-bar-striped'),
    when('active', 'active'),
  ],
};

export class BSProgress extends Element {
  declare hasLabel?: boolean;
  declare barObj: HTMLElement;
  declare valueObj: HTMLElement;

  override build(definition: WidgetDefinition): void {
    this.valueObj = make('span');
    this.barObj = make('div', '', this.valueObj);
    this.create(make('div', '', this.barObj), definition);
  }
  override updateElement(set: PropertySet): void {
    if (applyLook(this, set, progress)) {
      this.barObj.className = wordsOf(bar, this as Partial<Properties.BSProgress>, undefined);
      this.barObj.style.minWidth = this.hasLabel ? '2em' : '';
      this.valueObj.className = this.hasLabel ? '' : 'sr-only';
    }
    // The value is kept from the inherited update, because here it means a width and a text. An
    // undefined value leaves the bar as it stands, while null counts as 0.
    const { value, ...rest } = set;
    super.updateElement(rest);
    if (value === undefined) return;
    const text = `${String(value ?? 0)}%`;
    // A masked value must not show through the length of the bar either, so the width is cleared
    // and only the masked text is written.
    const isHidden = isMasked(this, 'value');
    this.barObj.style.width = isHidden ? '' : text;
    this.valueObj.textContent = isHidden ? this.maskString(text) : text;
  }
  override createChildren(): void {}
}

const well: Look<Properties.BSWell, Place> = { styling: ['height'], words: ['well', ({ height }) => height] };

/** An inset box. */
export class BSWell extends styled(Box, well) {}
publish({ BSAlert, BSProgress, BSWell });
