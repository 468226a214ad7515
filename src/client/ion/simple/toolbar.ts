/*
 * Draws a bar from a background, a content node and groups of buttons that stand beside that
 * content. The build step makes the nodes first and then hands the definition to create. An update
 * goes through the property table, which puts the bar's own classes before the given ones, and
 * then on to the base class. After an insertion the nodes are appended afresh in the order of the
 * children, and after an insertion or a removal the groups of buttons look for their sides again.
 */
import type { IonToolbar as Properties } from '../../../shared/widgets/ion/bars.ts';
import type { Element, Parent, PropertySet, WidgetDefinition } from '../../runtime/element/element.ts';
import { shownNodes } from '../../runtime/element/tree.ts';
import { publish } from '../../runtime/namespace.ts';
import type { Insertion } from '../../../shared/wire/element-config.ts';
import { Container } from '../../base/container/container.ts';
import { widgetsOf } from '../../base/container/layout.ts';
import { consume, type PropertyTable } from '../../ui/consume.ts';
import { keepFocus } from '../../ui/keep-focus.ts';
import { IonButtons } from '../buttons.ts';
import { joined } from '../kept.ts';
import { needsPadding } from '../keyboard.ts';
import { make } from '../../ui/make.ts';
import { flag, named } from '../marks.ts';

/** A bar in a page that is hidden has no place that would tell whether the status bar lies over it. */
const isPlaced = ({ domObj }: IonToolbar): boolean => !domObj.isConnected || Boolean(domObj.offsetParent);

const properties: PropertyTable<IonToolbar, Properties> = {
  color: named('color'),
  noBorderTop: flag('no-border-top'),
  noBorderBottom: flag('no-border-bottom'),
  className(bar, names, set) {
    bar.className = names;
    // A connected bar without an offsetParent keeps the padding it has: if needsPadding agrees, a
    // bar with statusbar-padding stays padded, and one without it gets none until an update finds
    // it placed.
    const isPadded =
      needsPadding(bar) && (isPlaced(bar) || bar.domObj.classList.contains('statusbar-padding'));
    set['className'] = joined(bar.ownClasses, isPadded && 'statusbar-padding', names);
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
    // This field and contentObj are set before create, because the className function reads the
    // one and appendChildObject the other.
    this.ownClasses = ownClasses;
    this.contentObj = make('div', 'toolbar-content');
    this.create(make(tag, '', make('div', 'toolbar-background'), this.contentObj), definition);
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }
  override appendChildObject(child: Parent, node: Node): void {
    (child instanceof IonButtons ? this.domObj : this.contentObj).append(node);
  }
  /** Groups of buttons stand elsewhere than their siblings, so a new child's neighbours don't tell its place. */
  override insertBefore(content: Insertion): Parent | undefined {
    const child = super.insertBefore(content);
    // Appending a node that is already in the document moves it, which would drop the focus inside
    // it. Children in the order buttons, title, buttons end up as background, content with the
    // title, then both groups.
    keepFocus(this.domObj, () => {
      for (const one of this.widgets()) for (const node of shownNodes(one)) this.appendChildObject(one, node);
    });
    this.findSides();
    return child;
  }
  override removeChild(content: { id: string; triggerAnimation?: boolean }): void {
    super.removeChild(content);
    this.findSides();
  }
  private widgets(): Element[] {
    return (this.elements ?? []).flatMap(widgetsOf);
  }
  private findSides(): void {
    for (const one of this.widgets()) if (one instanceof IonButtons) one.findSide();
  }
}
publish({ IonToolbar });
