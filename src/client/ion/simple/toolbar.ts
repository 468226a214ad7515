import type { IonToolbar as Properties } from '../../../shared/widgets/ion/bars.ts';
import type { Parent, PropertySet, WidgetDefinition } from '../../runtime/element/element.ts';
import { publish } from '../../runtime/namespace.ts';
import { Container } from '../../base/container/container.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { isWidget } from '../../ui/is-widget.ts';
import { joined } from '../kept.ts';
import { needsPadding } from '../keyboard.ts';
import { make } from '../../ui/make.ts';
import { flag, named } from '../marks.ts';

const properties: PropertyTable<IonToolbar, Properties> = {
  color: named('color'),
  noBorderTop: flag('no-border-top'),
  noBorderBottom: flag('no-border-bottom'),
  className(bar, names, set) {
    bar.className = names;
    const padding = needsPadding(bar) && 'statusbar-padding';
    set['className'] = joined(bar.ownClasses, padding, names);
  },
};

/** A bar with a background, and a content between groups of buttons. */
export class IonToolbar extends Container {
  declare ownClasses: string;
  /** Holds all children but groups of buttons. */
  declare contentObj: HTMLElement;
  declare color?: string;
  declare className: string;

  override build(definition: WidgetDefinition): void {
    this.buildBar('ion-toolbar', 'toolbar', definition);
  }
  protected buildBar(tag: string, ownClasses: string, definition: WidgetDefinition): void {
    definition['className'] ??= '';
    this.ownClasses = ownClasses;
    this.contentObj = make('div', 'toolbar-content');
    this.create(make(tag, '', make('div', 'toolbar-background'), this.contentObj), definition);
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }
  override appendChildObject(child: Parent, node: Node): void {
    (isWidget(child, 'IonButtons') ? this.domObj : this.contentObj).append(node);
  }
}
publish({ IonToolbar });
