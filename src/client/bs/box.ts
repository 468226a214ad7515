import { Element, type WidgetDefinition } from '../runtime/element/element.ts';
import { reachClicks } from '../ui/reach.ts';

/** A widget that holds others. The keyboard presses it, too, when the screen listens to clicks on it. */
export class Box extends Element {
  override createChildren(definition: WidgetDefinition): void {
    super.createChildren(definition);
    reachClicks(this.domObj, definition.events);
  }
}
