/*
 * Draws a card and its parts as containers with tags of their own. Both classes write the tag into
 * the definition before the inherited build runs; a part can also change its tag later, when an
 * update brings another type.
 */
import type { IonCardSection as Properties } from '../../shared/widgets/ion/buttons.ts';
import { Container } from '../base/container/container.ts';
import type { PropertySet, WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { rowRole } from '../ui/reach.ts';
import { retag } from '../ui/retag.ts';

/** A box that stands out from the page, and its parts. */
export class IonCard extends Container {
  override build(definition: WidgetDefinition): void {
    definition['tag'] = 'ion-card';
    super.build(definition);
  }
  override createChildren(definition: WidgetDefinition): void {
    const { domObj } = this;
    // The role depends on the element around the card, so it is read from the parent here, before
    // the children are made.
    const role = rowRole(domObj.parentElement);
    if (role) domObj.setAttribute('role', role);
    super.createChildren(definition);
  }
}

/**
 * Only 'header' and 'title' have tags of their own; other types, and none, give
 * 'ion-card-content'.
 */
const tagOf = (type?: string): string =>
  type === 'header' || type === 'title' ? `ion-card-${type}` : 'ion-card-content';

const properties: PropertyTable<IonCardSection, Properties> = {
  type(section, type) {
    // An empty type leaves the present tag alone.
    if (type) retag(section, tagOf(type));
  },
};

export class IonCardSection extends Container {
  override build(definition: WidgetDefinition): void {
    definition['tag'] = tagOf((definition as Partial<Properties>).type);
    super.build(definition);
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }
}
publish({ IonCard, IonCardSection });
