import type { IonButtons as Properties } from '../../shared/widgets/ion/buttons.ts';
import { Container } from '../base/container/container.ts';
import type { Parent, PropertySet, WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { isWidget } from '../ui/is-widget.ts';
import { joined, kept } from './kept.ts';
import { make } from '../ui/make.ts';

const properties: PropertyTable<IonButtons, Properties> = {
  ...kept('itemSide'),
  className(_, names, set) {
    set['className'] = joined('show-page', names);
  },
  position({ domObj }, position, set) {
    if (!Number.isNaN(Number.parseInt(String(position), 10))) {
      set['position'] = position; // a record, as in every container
      return;
    }
    for (const side of ['start', 'end']) domObj.toggleAttribute(side, side === position);
  },
};

/** The buttons at one side of a bar. */
export class IonButtons extends Container {
  declare itemSide?: string;

  override build(definition: WidgetDefinition): void {
    definition['className'] ??= '';
    const node = make('ion-buttons');
    const fillsBar = (one: Parent): boolean => isWidget(one, 'IonTitle') || isWidget(one, 'IonSearchbar');
    node.toggleAttribute('end', this.parent.elements?.some(fillsBar)); // buttons that come after it
    this.create(node, definition);
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }
}
publish({ IonButtons });
