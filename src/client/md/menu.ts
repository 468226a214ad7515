import type * as Properties from '../../shared/widgets/md/lists.ts';
import type { Insertion } from '../../shared/wire/element-config.ts';
import { Element, type Parent, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { listen } from '../runtime/element/owned.ts';
import { pressCounts } from '../runtime/frame/touches.ts';
import { publish } from '../runtime/namespace.ts';
import { ending, wordsOf, type Look } from '../ui/class-words.ts';
import { consume, type PropertyTable } from '../ui/consume.ts';
import { make } from '../ui/make.ts';
import { wrapperOf } from './helper.ts';
import { componentsOf, upgradeInside, type Menu } from './kit.ts';
import type { Place } from './place.ts';
import { styled } from './plain.ts';

const at = ending<Properties.MDMenu, 'position'>('mdl-menu--', 'position');
const menu: Look<Properties.MDMenu, Place> = { styling: ['position'], words: ['mdl-menu mdl-js-menu', at] };

/** Opens when the widget that was made just before it is pressed. */
export class MDMenu extends styled(Element, menu, 'ul') {
  declare anchor?: Element | undefined;
  declare ripple?: boolean;
  declare position?: Properties.MDMenu['position'];

  override build(definition: WidgetDefinition): void {
    const last = this.parent.elements?.at(-1);
    this.anchor = last instanceof Element ? last : undefined;
    super.build(definition);
    if (this.ripple) upgradeInside(this.domObj);
    this.onPageId();
    const kit = this.getComponent();
    if (kit) this.connect(kit);
  }
  override getRootObject(): HTMLElement {
    return wrapperOf(this, 'mdl-menu__container');
  }
  /** Names the node at which the menu opens. */
  override onPageId(): void {
    const id = this.anchor?.domObj?.id;
    if (id) this.domObj.setAttribute('for', id);
  }

  override updateElement(set: PropertySet): void {
    const { position } = this;
    super.updateElement(set);
    const kit = this.getComponent();
    if (kit && this.position !== position) {
      kit.outline_.className = wordsOf({ words: ['mdl-menu__outline', at] }, this, {});
      Object.assign(this.getRootObject().style, { top: '', right: '', bottom: '', left: '' });
    }
  }

  /** What the kit has attached to the menu. */
  private getComponent(): Menu | undefined {
    return componentsOf(this.domObj).MaterialMenu;
  }

  /** The kit itself would listen to the anchor for good, and to the page until a press gets there that no widget takes. */
  private connect(kit: Menu): void {
    const node = this.anchor?.domObj;
    if (node) {
      kit.forElement_ = node;
      listen(this, node, 'click', (event) => {
        if (event.detail < 2 && pressCounts(event)) kit.handleForClick_(event); // two taps open it, too
      });
      listen(this, node, 'keydown', (event) => {
        kit.handleForKeyboardEvent_(event);
        if (event.key !== 'Escape' || !this.isOpen()) return;
        event.preventDefault();
        kit.hide();
      });
    }
    const { show, hide } = kit;
    kit.hide = () => {
      if (this.domObj.contains(document.activeElement)) node?.focus();
      hide.call(kit);
    };
    kit.show = (event) => {
      document.addEventListener = () => {};
      try {
        show.call(kit, event);
      } finally {
        Reflect.deleteProperty(document, 'addEventListener');
      }
    };
    const onClick = ({ target }: Event): void => {
      const isOutside = ![node, this.getRootObject()].some((one) => one?.contains(target as Node));
      if (isOutside && this.isOpen()) kit.hide();
    };
    listen(this, document, 'click', onClick, { capture: true });
  }

  /** The kit knows the items that were there when the menu was made. */
  override insertBefore(content: Insertion): Parent | undefined {
    const item = super.insertBefore(content);
    const kit = this.getComponent();
    if (item && kit) {
      item.domObj.tabIndex = -1;
      item.domObj.addEventListener('click', kit.boundItemClick_);
      item.domObj.addEventListener('keydown', kit.boundItemKeydown_);
      if (this.ripple) this.addCircles(item.domObj);
    }
    return item;
  }

  /** What the kit has given the others to draw a press. */
  private addCircles(item: HTMLElement): void {
    item.classList.add('mdl-js-ripple-effect');
    item.append(make('span', 'mdl-menu__item-ripple-container', make('span', 'mdl-ripple')));
    upgradeInside(this.domObj);
  }

  private isOpen(): boolean {
    return this.getRootObject().classList.contains('is-visible');
  }
  /** Opens the menu as a press on its anchor does. */
  show(event?: object): void {
    if (!this.isOpen()) this.getComponent()?.handleForClick_(event);
  }
  hide(): void {
    this.getComponent()?.hide();
  }
}

const item: Look<Properties.MDMenuItem, Place> = { words: ['mdl-menu__item'] };

const properties: PropertyTable<MDMenuItem, Properties.MDMenuItem> = {
  disabled({ domObj }, disabled) {
    if (disabled) domObj.setAttribute('disabled', 'true');
    else domObj.removeAttribute('disabled');
  },
};

export class MDMenuItem extends styled(Element, item, 'li') {
  override build(definition: WidgetDefinition): void {
    this.foreignClasses = ['mdl-js-ripple-effect']; // the menu's kit gives it to all items
    super.build(definition);
  }
  override updateElement(set: PropertySet): void {
    consume(this, set, properties);
    super.updateElement(set);
  }
}
publish({ MDMenu, MDMenuItem });
