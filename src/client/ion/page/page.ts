import type { Common } from '../../../shared/widgets/common.ts';
import type { PropertySet, WidgetDefinition } from '../../runtime/element/element.ts';
import { Client, publish } from '../../runtime/namespace.ts';
import { Container } from '../../base/container/container.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { ownClass } from '../../ui/own-class.ts';
import { make } from '../../ui/make.ts';
import { updateCssRules } from '../theme/apply.ts';
import { IonContent } from './content.ts';

const properties: PropertyTable<IonPage, Common> = { className: ownClass('show-page') };

/** A screen of the family: headers, a content and footers. */
export class IonPage extends Container {
  /** The outermost node, which moves when pages change. */
  declare navObj: HTMLElement;

  override build(definition: WidgetDefinition): void {
    updateCssRules();
    definition['className'] ??= '';
    const node = make('ion-page');
    this.navObj = make('ion-nav', Client.mainFrame.device.isMobile ? '' : 'has-scrollbar', node);
    this.create(node, definition);
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }
  override getRootObject(): HTMLElement {
    return this.navObj;
  }
}

/** Holds the bars at an edge of a page. */
class PageEdge extends Container {
  protected buildEdge(tag: string, definition: WidgetDefinition): void {
    definition['tag'] = tag;
    super.build(definition);
    this.updateContentPosition();
  }
  /** The content watches the bars that it knows; one that comes later makes itself known. */
  updateContentPosition(): void {
    const content = this.parent.elements?.find((child) => child instanceof IonContent);
    (content as IonContent | undefined)?.watchBars();
  }
}

export class IonHeader extends PageEdge {
  override build(definition: WidgetDefinition): void {
    this.buildEdge('ion-header', definition);
  }
}

export class IonFooter extends PageEdge {
  override build(definition: WidgetDefinition): void {
    this.buildEdge('ion-footer', definition);
  }
}
publish({ IonPage, IonHeader, IonFooter });
