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
  position(group, position, set) {
    if (!Number.isNaN(Number.parseInt(String(position), 10))) {
      set['position'] = position; // a record, as in every container
      return;
    }
    group.hasSide = true;
    for (const side of ['start', 'end']) group.domObj.toggleAttribute(side, side === position);
  },
};

const fillsBar = (one: Parent): boolean => isWidget(one, 'IonTitle') || isWidget(one, 'IonSearchbar');

/** The buttons at one side of a bar. */
export class IonButtons extends Container {
  declare itemSide?: string;
  /** The screen has said at which side they stand. */
  declare hasSide?: boolean;

  override build(definition: WidgetDefinition): void {
    definition['className'] ??= '';
    this.create(make('ion-buttons'), definition);
    this.findSide();
  }
  /** Those that come after what fills the bar stand at its end. */
  findSide(): void {
    if (this.hasSide) return;
    const { elements = [] } = this.parent;
    const place = elements.indexOf(this);
    this.domObj.toggleAttribute('end', elements.slice(0, place < 0 ? undefined : place).some(fillsBar));
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }
}
publish({ IonButtons });
