import type { MDSlider as Properties } from '../../shared/widgets/md/fields.ts';
import { Input } from '../base/input/input.ts';
import type { PropertySet, WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import type { Look } from '../ui/class-words.ts';
import { wrapperOf } from './helper.ts';
import { componentsOf } from './kit.ts';
import type { Place } from './place.ts';
import { styled } from './plain.ts';

const look: Look<Properties, Place> = { words: ['mdl-slider mdl-js-slider'] };

/** A number between two others, chosen by its place on a line. */
export class MDSlider extends styled(Input, look) {
  override build(definition: WidgetDefinition): void {
    definition['type'] = 'range';
    super.build(definition);
  }
  /** The kit draws the line beside the field, in a node around both. */
  override getRootObject(): HTMLElement {
    return wrapperOf(this, 'mdl-slider__container');
  }
  override updateElement(set: PropertySet): void {
    if ('type' in set) set['type'] = 'range';
    super.updateElement(set);
    const field = this.domObj as HTMLInputElement;
    field.min ||= '0'; // as for the page; the kit would draw no line without them
    field.max ||= '100';
    componentsOf(this.domObj).MaterialSlider?.change(); // the line follows the value and its limits
  }
}
publish({ MDSlider });
