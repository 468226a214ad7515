import type { Button as Properties } from '../../shared/widgets/base/simple.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { actAsButton } from '../ui/reach.ts';

const properties: PropertyTable<Button, Properties> = {
  cmdKey(button, key) {
    button.cmdKey = String(key ?? '').toUpperCase();
  },
};

/** A push button. It may hold other widgets beside its text. */
export class Button extends Element {
  override build(definition: WidgetDefinition): void {
    const node = document.createElement((definition['tag'] as string | undefined) || 'button');
    delete definition['tag'];
    if (node.localName !== 'button') actAsButton(node);
    this.create(node, definition);
  }

  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    // A new text takes everything out of the node; line breaks belong to the text before.
    const widgets = 'innerText' in set ? this.domObj.querySelectorAll(':scope > :not(br)') : [];
    super.updateElement(set);
    if (widgets.length) this.domObj.append(...widgets);
  }
}
publish({ Button });
