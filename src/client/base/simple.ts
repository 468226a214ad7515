import { Element, type WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';

export class Span extends Element {
  override build(definition: WidgetDefinition): void {
    this.create(document.createElement('span'), definition);
  }
}

export class Button extends Element {
  override build(definition: WidgetDefinition): void {
    this.create(document.createElement('button'), definition);
  }
}

publish({ Span, Button });
