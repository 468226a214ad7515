/*
 * Builds a widget from a span with yellow text on red, styled before create gets the node along
 * with the definition.
 */
import { Element, type WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';

/** Shows that the files of widgets load. */
export class RedSpan extends Element {
  override build(definition: WidgetDefinition): void {
    const node = document.createElement('span');
    Object.assign(node.style, { color: 'yellow', backgroundColor: 'red' });
    this.create(node, definition);
  }
}
publish({ RedSpan });
