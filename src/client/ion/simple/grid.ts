import type {
  IonCol as ColumnProperties,
  IonGrid as GridProperties,
  IonRow as RowProperties,
} from '../../../shared/widgets/ion/grid.ts';
import type { PropertySet, WidgetDefinition } from '../../runtime/element/element.ts';
import { publish } from '../../runtime/namespace.ts';
import { Container } from '../../base/container/container.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { ownClass } from '../../ui/own-class.ts';
import { flag, named } from '../marks.ts';

/** Rows of twelve columns. The style sheet of the family knows their attributes. */

const prefixed = (property: string, prefix: string) => named(property, (value) => `${prefix}-${value}`);

const grid: PropertyTable<IonGrid, GridProperties> = {
  className: ownClass('grid'),
  fixed: flag('fixed'),
  noPadding: flag('no-padding'),
};

export class IonGrid extends Container {
  override build(definition: WidgetDefinition): void {
    super.build({ className: '', ...definition, tag: 'ion-grid' });
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, grid);
    super.updateElement(set);
  }
}

const row: PropertyTable<IonRow, RowProperties> = {
  className: ownClass('row'),
  verticalAlign: named('verticalAlign'),
  noWrap: flag('nowrap'),
  wrapReverse: flag('wrap-reverse'),
  alignItems: prefixed('alignItems', 'align-items'),
  justifyContent: prefixed('justifyContent', 'justify-content'),
};

export class IonRow extends Container {
  override build(definition: WidgetDefinition): void {
    super.build({ className: '', ...definition, tag: 'ion-row' });
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, row);
    super.updateElement(set);
  }
}

/** "col-2" for two columns; a column that shares what is left has the bare name. */
const columns = (property: string, prefix: string) =>
  named(property, (value) => (value === 'fluid' ? prefix : `${prefix}-${value}`));

const column: PropertyTable<IonCol, ColumnProperties> = {
  className: ownClass('col'),
  alignSelf: prefixed('alignSelf', 'align-self'),
  xs: columns('xs', 'col'),
  sm: columns('sm', 'col-sm'),
  md: columns('md', 'col-md'),
  lg: columns('lg', 'col-lg'),
  xl: columns('xl', 'col-xl'),
  offsetXs: columns('offsetXs', 'offset'),
  offsetSm: columns('offsetSm', 'offset-sm'),
  offsetMd: columns('offsetMd', 'offset-md'),
  offsetLg: columns('offsetLg', 'offset-lg'),
  offsetXl: columns('offsetXl', 'offset-xl'),
};

export class IonCol extends Container {
  override build(definition: WidgetDefinition): void {
    super.build({ className: '', ...definition, tag: 'ion-col' });
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, column);
    super.updateElement(set);
  }
}
publish({ IonGrid, IonRow, IonCol });
