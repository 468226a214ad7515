/*
 * Builds the navigation widgets as Bootstrap markup: lists of links, the links themselves, bars
 * and the sections of a bar. Looks turn fields into classes, while data-toggle and data-target
 * tell the kit what a click does. State is shared with the kit, which moves classes such as
 * 'active' on its own, so a link reads its state back before an update. Widgets also depend on
 * their surroundings: a link follows the type of its list, and a section aims the button of the
 * header before it at itself.
 */
import type * as Properties from '../../shared/widgets/bs/navigation.ts';
import { Element, type Parent, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { setClasses } from '../runtime/element/properties.ts';
import { rootNodes } from '../runtime/element/tree.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { words } from '../runtime/words.ts';
import { isNew, when, type Look } from '../ui/class-words.ts';
import { make } from '../ui/make.ts';
import { retag } from '../ui/retag.ts';
import { applyLook, kitId, naming, styled, withHints } from './helper.ts';
import { fold } from './kit.ts';
import { childClasses, leadsNowhere, leaveToKit, makeLink, nowhere } from './nodes.ts';
import { side, type Place } from './place.ts';

const kinds = new Map<string | undefined, string>([
  ['tab', 'nav nav-tabs'],
  ['pill', 'nav nav-pills'],
  ['nav', 'nav navbar-nav'],
  ['bc', 'breadcrumb'],
  ['pag', 'pagination'],
  ['pgr', 'pager'],
]);

/**
 * A type that the map lacks, or none, gives plain 'nav'. The words keep this order: type 'tab'
 * with justified gives 'nav nav-tabs nav-justified', and a side follows only in a bar.
 */
const nav: Look<Properties.BSNav, Place> = {
  styling: ['type', 'stacked', 'justified'],
  words: [
    ({ type }) => kinds.get(type) ?? 'nav',
    when('stacked', 'nav-stacked'),
    when('justified', 'nav-justified'),
    side,
  ],
};

/** A list of links: tabs, pills, the entries of a bar, breadcrumbs or pages. */
export class BSNav extends styled(Element, nav) {
  declare type?: Properties.BSNav['type'];

  override build(definition: WidgetDefinition): void {
    this.create(make(definition['type'] === 'bc' ? 'ol' : 'ul'), definition);
  }
}

const link: Look<Properties.BSNavLink & { hasDropDown: boolean }, Place> = {
  styling: ['disabled', 'active'],
  words: [when('hasDropDown', 'dropdown'), when('disabled', 'disabled'), when('active', 'active')],
};

/** The kit throws when a tab names nothing that could be a panel. */
const noPanel = ':not(*)';

export class BSNavLink extends Element {
  declare active?: boolean;
  /** It opens the menu that it holds. */
  declare hasDropDown: boolean;
  /** Around the link. */
  declare liObj: HTMLElement;
  /** The arrow that stands for a menu. */
  declare caretObj?: HTMLElement;

  override build(definition: WidgetDefinition): void {
    // Has to be known before create, because updateElement and appendChildObject choose by it
    // where classes and children go.
    this.hasDropDown = childClasses(definition).includes('BSDDMenu');
    this.foreignClasses = ['open'];
    const node = makeLink();
    leaveToKit(node);
    this.liObj = make('li', '', node);
    this.create(node, definition);
  }
  override getRootObject(): HTMLElement {
    return this.liObj;
  }
  override appendChildObject(_child: Parent, node: Node): void {
    // Bootstrap expects a menu beside its toggle, not in it, so the children of a link with a menu
    // go into the list item.
    (this.hasDropDown ? this.liObj : this.domObj).append(node);
  }
  /** The kit acts on the click, too. */
  override preventClickPolicy(): string {
    return this.domObj.dataset['toggle'] ? 'prevent' : '';
  }

  override updateElement(set: PropertySet): void {
    const { liObj, hasDropDown } = this;
    const { type } = this.parent as BSNav;
    const isTab = type === 'tab' || type === 'pill';
    // Has to come before applyLook. If the user has moved from tab A to B, A's field still says
    // true, and an update of A that only disables it would take the mark from B. An 'active' in
    // the set still wins.
    if (isTab && !isNew(this)) this.active = liObj.classList.contains('active'); // the user may have moved on
    if (applyLook(this, set, link, liObj)) {
      if (type === 'bc') this.retagStep();
      if (isTab && this.active) this.leaveOthers();
      if (hasDropDown) setClasses(this, 'dropdown-toggle');
      if (hasDropDown) this.domObj.dataset['toggle'] = 'dropdown';
      else if (isTab) this.domObj.dataset['toggle'] = type;
    }
    super.updateElement(set);
    // Read again here, since retagStep may have put another node in place of the old one.
    const { domObj } = this;
    if (domObj instanceof HTMLAnchorElement && !domObj.hasAttribute('href')) domObj.href = nowhere;
    // The selector matches nothing, so the kit marks the tab and shows no panel. Once the link has
    // an address the target must go, because the kit prefers it to the href.
    if (isTab && leadsNowhere(domObj)) domObj.dataset['target'] = noPanel;
    else delete domObj.dataset['target'];
    if (!hasDropDown) return;
    domObj.append((this.caretObj ??= make('span', 'caret')));
    // The view editor has put them back behind a new text.
    if (Client.mainFrame.isEditing()) liObj.append(...(this.elements ?? []).flatMap(rootNodes));
  }

  /** The step on which the user is leads nowhere. */
  private retagStep(): void {
    const { domObj: old } = this;
    withHints(this, () => retag(this, this.active ? 'span' : 'a'));
    // The click listener hung on the old node, so a new one needs its own.
    if (this.domObj !== old) leaveToKit(this.domObj);
  }

  /** The server side may not know which tab the user has chosen. */
  private leaveOthers(): void {
    // Only the class is taken away. The 'active' field of the other links stays as it was until
    // their next update reads the class back.
    for (const other of (this.parent as BSNav).elements ?? []) {
      if (other !== this && other instanceof BSNavLink) other.liObj.classList.remove('active');
    }
  }
}

const places = new Map<string | undefined, string>([
  ['ftop', 'navbar-fixed-top'],
  ['fbot', 'navbar-fixed-bottom'],
  ['stop', 'navbar-static-top'],
]);

const bar: Look<Properties.BSNavBar, Place> = {
  styling: ['type', 'inverted'],
  words: [
    'navbar',
    ({ inverted }) => (inverted ? 'navbar-inverse' : 'navbar-default'),
    ({ type }) => places.get(type),
  ],
};

export class BSNavBar extends styled(Element, bar) {
  /** Holds the sections. */
  declare divObj: HTMLElement;

  override build(definition: WidgetDefinition): void {
    this.divObj = make('div', 'container-fluid');
    this.create(make('nav', '', this.divObj), definition);
  }
  override appendChildObject(_child: Parent, node: Node): void {
    this.divObj.append(node);
  }
}

const section: Look<Properties.BSNavSection, Place> = {
  styling: ['type'],
  words: [({ type }) => (type === 'header' ? 'navbar-header' : 'collapse navbar-collapse')],
};

/** The header of a bar, or what a button in the header shows on small screens. */
export class BSNavSection extends Element {
  declare type?: Properties.BSNavSection['type'];
  declare btnObj?: HTMLButtonElement;

  override build(definition: WidgetDefinition): void {
    this.foreignClasses = ['in'];
    super.build(definition);
  }
  override appendChildObject(child: Parent, node: HTMLElement): void {
    // A child whose own look has chosen a side is left alone. For others the class is added from
    // outside and noted as foreign beside those already there: ['open'] becomes ['open',
    // 'navbar-left'].
    if (!node.matches('.navbar-left, .navbar-right')) {
      node.classList.add('navbar-left');
      if (child instanceof Element) {
        child.foreignClasses = [...(child.foreignClasses ?? []), 'navbar-left'];
      }
    }
    this.domObj.append(node);
  }
  override updateElement(set: PropertySet): void {
    // Asked before the update, after which the section may no longer count as new.
    const first = isNew(this);
    applyLook(this, set, section);
    super.updateElement(set);
    if (this.type === 'header') {
      this.btnObj ??= makeToggle();
      if (!this.btnObj.parentNode) this.domObj.prepend(this.btnObj); // a text wipes it out
    } else if (first && !Client.mainFrame.isEditing()) this.setTarget();
  }
  override onPageId(isEditing: boolean): void {
    if (!isEditing && this.type !== 'header') this.setTarget();
  }

  /** Lets the button of a header right before this section show it. */
  private setTarget(): void {
    const { elements = [] } = this.parent;
    const place = elements.indexOf(this);
    // On its first update the section may not be among the elements yet: with [header] the place
    // is -1, and the last element, the header, is the one before it. In [header, section] the
    // place is 1, which gives the header again.
    const before = elements.at(place < 0 ? elements.length - 1 : place - 1);
    // Place 0 has nothing before it, and at(-1) would wrap round to the last element. A place of
    // -1 passes on purpose.
    if (place && before instanceof BSNavSection && before.btnObj) {
      before.btnObj.dataset['target'] = naming(kitId(this.id));
    }
  }

  showContent(open: boolean): void {
    if (this.domObj.isConnected && !Client.mainFrame.isEditing()) fold(this.domObj, open);
  }
}
publish({ BSNav, BSNavLink, BSNavBar, BSNavSection });

/**
 * Starts as 'collapsed' because the section it opens starts folded. It has no target until a
 * section after the header sets one. The type keeps it from submitting a form around it.
 */
function makeToggle(): HTMLButtonElement {
  const lines = [1, 2, 3].map(() => make('span', 'icon-bar'));
  const button = make('button', 'navbar-toggle collapsed', ...lines);
  button.type = 'button';
  button.ariaLabel = words.menu;
  button.dataset['toggle'] = 'collapse';
  leaveToKit(button);
  return button;
}
