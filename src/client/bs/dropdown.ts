import type * as Properties from '../../shared/widgets/bs/navigation.ts';
import { Element, type Parent, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { publish } from '../runtime/namespace.ts';
import { when, type Look } from '../ui/class-words.ts';
import { make } from '../ui/make.ts';
import { applyLook, styled } from './helper.ts';
import { closeMenus } from './kit.ts';
import { makeLink } from './nodes.ts';
import type { Place } from './place.ts';

const dropDown: Look<Properties.BSDropDown, Place> = {
  styling: ['type'],
  words: ['btn-group', ({ type }) => type === 'du' && 'dropup'],
};

/** A button with the menu that it opens. */
export class BSDropDown extends styled(Element, dropDown) {
  override build(definition: WidgetDefinition): void {
    this.foreignClasses = ['open'];
    super.build(definition);
  }
}

const menu: Look<Properties.BSDDMenu, Place> = {
  styling: ['rightAligned'],
  words: ['dropdown-menu', when('rightAligned', 'dropdown-menu-right')],
};

export class BSDDMenu extends styled(Element, menu) {
  override build(definition: WidgetDefinition): void {
    this.create(make('ul'), definition);
  }
}

const item: Look<Properties.BSDDMenuItem, Place> = {
  styling: ['type', 'disabled'],
  words: [
    ({ type }) => type === 'header' && 'dropdown-header',
    ({ type }) => type === 'divider' && 'divider',
    when('disabled', 'disabled'),
  ],
};

/** The arrow keys go from link to link, so these must have none. */
const isLinkless = (type?: string): boolean => type === 'header' || type === 'divider';

/** An entry of a menu, a heading in it, or a line between entries. */
export class BSDDMenuItem extends Element {
  declare type?: Properties.BSDDMenuItem['type'];
  /** Around the link. */
  declare liObj: HTMLElement;

  override build(definition: WidgetDefinition): void {
    const link = makeLink();
    this.liObj = make('li', '', link);
    this.create(link, definition);
    // After the event has gone out: widgets that listen to clicks keep them from the kit.
    this.domObj.addEventListener('click', closeMenus);
  }
  override getRootObject(): HTMLElement {
    return this.liObj;
  }
  override appendChildObject(_child: Parent, node: Node): void {
    (isLinkless(this.type) ? this.liObj : this.domObj).append(node);
  }
  override updateElement(set: PropertySet): void {
    const { liObj, domObj } = this;
    applyLook(this, set, item, liObj);
    const hasText = 'innerText' in set || 'innerHTML' in set;
    super.updateElement(set);
    if (isLinkless(this.type)) {
      if (hasText || domObj.parentNode === liObj) liObj.replaceChildren(...domObj.childNodes);
    } else if (domObj.parentNode !== liObj) {
      if (!hasText) domObj.append(...liObj.childNodes);
      liObj.replaceChildren(domObj);
    }
  }
}
publish({ BSDropDown, BSDDMenu, BSDDMenuItem });
