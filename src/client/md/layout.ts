import type * as Properties from '../../shared/widgets/md/layout.ts';
import type { Insertion } from '../../shared/wire/element-config.ts';
import { Container } from '../base/container/container.ts';
import type { Parent, PropertySet, WidgetDefinition } from '../runtime/element/element.ts';
import { later, listen, owned } from '../runtime/element/owned.ts';
import { elementOfNode } from '../runtime/lookups.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { when, type Look } from '../ui/class-words.ts';
import { above } from '../ui/is-widget.ts';
import { make } from '../ui/make.ts';
import { applyLook, hideOutside, upgraded, wrapperOf } from './helper.ts';
import { upgradeInside } from './kit.ts';
import { barOf, type Place } from './place.ts';
import { box } from './plain.ts';
import { link, namePanel, type Panel } from './tab-links.ts';

const layout: Look<Properties.MDLayout, Place> = {
  styling: ['fixedDrawer', 'fixedHeader', 'fixedTabs'],
  words: [
    'mdl-layout mdl-js-layout',
    when('fixedDrawer', 'mdl-layout--fixed-drawer'),
    when('fixedHeader', 'mdl-layout--fixed-header'),
    when('fixedTabs', 'mdl-layout--fixed-tabs'),
  ],
};

/** A whole page with its bars. */
export class MDLayout extends box(layout) {
  declare fixedHeader?: boolean;

  override build(definition: WidgetDefinition): void {
    super.build(definition);
    const bar = this.domObj.querySelector<HTMLElement>('.mdl-layout__tab-bar');
    const tabs = elementOfNode(bar);
    if (!tabs) return;
    upgradeInside(tabs.domObj);
    hideOutside(tabs);
  }
  override getRootObject(): HTMLElement {
    return wrapperOf(this, 'mdl-layout__container');
  }
  override updateElement(set: PropertySet): void {
    const had = this.fixedHeader;
    super.updateElement(set);
    if (this.fixedHeader !== had) this.placeButton();
  }

  /** The button of the drawer stands, and has its colour, in a header that stays; otherwise above the page's content. */
  private placeButton(): void {
    const { domObj } = this;
    const partOf = (node: HTMLElement, name: string): HTMLElement | undefined =>
      node.querySelectorAll<HTMLElement>(`:scope > .mdl-layout__${name}`)[0];
    const header = partOf(domObj, 'header');
    const button = partOf(domObj, 'drawer-button') ?? (header && partOf(header, 'drawer-button'));
    if (!button || !header) return;
    if (this.fixedHeader) header.prepend(button);
    else domObj.insertBefore(button, partOf(domObj, 'content') ?? null);
  }
}

const headerLook: Look<Properties.MDHeader, Place> = {
  styling: ['scroll', 'waterfall', 'trasparent', 'seamed'],
  words: [
    'mdl-layout__header',
    when('scroll', 'mdl-layout__header--scroll'),
    when('trasparent', 'mdl-layout__header--trasparent'),
    when('seamed', 'mdl-layout__header--seamed'),
    when('waterfall', 'mdl-layout__header--waterfall'),
  ],
};

export class MDHeader extends box(headerLook, 'header') {
  declare iconObj?: HTMLElement | undefined;

  override build(definition: WidgetDefinition): void {
    super.build(definition);
    if (Client.mainFrame.isEditing()) this.domObj.style.display = 'block';
  }
  override updateElement(set: PropertySet): void {
    this.purgeMyProp(set);
    if ('menuIcon' in set) this.showMenuIcon(Boolean(set['menuIcon']));
    delete set['menuIcon'];
    super.updateElement(set);
  }

  private showMenuIcon(on: boolean): void {
    if (on === Boolean(this.iconObj)) return;
    this.iconObj?.remove();
    this.iconObj = on ? make('div', 'mdl-layout-icon') : undefined;
    if (this.iconObj) this.domObj.prepend(this.iconObj);
  }
}

const row: Look<Properties.MDHeaderRow, Place> = {
  styling: ['tabBar'],
  words: [({ tabBar }) => `mdl-layout__${tabBar ? 'tab-bar' : 'header-row'}`],
};

/** A line of the header, or the tabs that show the sections of the page's content. */
export class MDHeaderRow extends Container {
  declare tabBar?: boolean;

  override build(definition: WidgetDefinition): void {
    this.create(make('div'), definition);
  }
  /** The kit puts the tabs of a layout between two buttons that scroll them. */
  override getRootObject(): HTMLElement {
    return wrapperOf(this, 'mdl-layout__tab-bar-container');
  }
  override createChildren(definition: WidgetDefinition): void {
    upgraded(this);
    super.createChildren(definition);
    const sizes = new ResizeObserver(() => this.offerButtons());
    sizes.observe(this.domObj);
    owned(this, () => sizes.disconnect());
  }
  override updateElement(set: PropertySet): void {
    const { tabBar } = this;
    applyLook(this, set, row);
    // What the kit has made of its children stays: made twice, a menu would open and close at one press.
    if (this.tabBar !== tabBar && this.domObj.isConnected) upgradeInside(this.domObj);
    super.updateElement(set);
  }

  override insertBefore(insertion: Insertion): Parent | undefined {
    const child = super.insertBefore(insertion);
    this.offerButtons();
    return child;
  }
  /** The kit shows the buttons while the tabs need them, but only looks when the tabs scroll. */
  private offerButtons(): void {
    later(this, 0, () => this.domObj.dispatchEvent(new Event('scroll')));
  }
}

const content: Look<Properties.MDContent, Place> = {
  styling: ['type', 'nospacing', 'default'],
  words: [
    'page-content',
    ({ type }) => type === 'main' && 'mdl-layout__content',
    ({ type }) => type === 'section' && 'mdl-layout__tab-panel',
    ({ type }) => type === 'grid' && 'mdl-grid',
    ({ type, nospacing }) => type === 'grid' && nospacing && 'mdl-grid--no-spacing',
    ({ default: shown }, { isNew }) => isNew && shown && 'is-active',
  ],
};

const isSection = (child: Parent): child is MDContent =>
  child instanceof MDContent && child.type === 'section';

/** The page's content, a section of it that a tab shows, or a grid. */
export class MDContent extends Container implements Panel {
  declare type?: Properties.MDContent['type'];
  declare tab?: NonNullable<Panel['tab']>;

  override build(definition: WidgetDefinition): void {
    const { type } = definition as Partial<Properties.MDContent>;
    this.create(make(type === 'main' || type === 'section' ? type : 'div'), definition);
    upgraded(this);
    if (type === 'main') for (const section of this.elements?.filter(isSection) ?? []) section.connect();
  }
  override updateElement(set: PropertySet): void {
    applyLook(this, set, content);
    super.updateElement(set);
    if ('id' in set) namePanel(this);
  }
  override onPageId(isEditing: boolean): void {
    namePanel(this, isEditing);
  }

  /** Links a section to the tab at the same place in the layout's header. */
  connect(): void {
    const header = above(this, 'MDLayout')?.elements?.find((child) => child instanceof MDHeader);
    const bar = header?.elements?.find((child) => barOf(child) === 'layout');
    link(this, isSection, bar);
  }
}

export class MDDrawer extends box({ words: ['mdl-layout__drawer'] }) {
  declare screenSize?: Properties.MDDrawer['screenSize'];

  override build(definition: WidgetDefinition): void {
    super.build(definition);
    // The kit hears the key in the drawer only, but the focus is still at the button that has opened it.
    listen(this, this.parent.domObj, 'keydown', ({ key }) => {
      if (key === 'Escape') this.show(false);
    });
  }
  override updateElement(set: PropertySet): void {
    super.updateElement(set);
    const [button] = this.parent.domObj.querySelectorAll('.mdl-layout__drawer-button');
    for (const size of ['large', 'small'])
      button?.classList.toggle(`mdl-layout--${size}-screen-only`, this.screenSize === size);
  }
  show(open?: boolean): void {
    const { domObj } = this;
    if (domObj.classList.contains('is-visible') === Boolean(open)) return; // one that always shows stays as it is
    domObj.classList.toggle('is-visible');
    if (domObj.ariaHidden) domObj.ariaHidden = String(!open); // the kit says so to screen readers
  }
}
publish({ MDLayout, MDHeader, MDHeaderRow, MDContent, MDDrawer });
