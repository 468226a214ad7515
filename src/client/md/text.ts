import type { MDLink as LinkProperties, MDText as Properties } from '../../shared/widgets/md/tabs.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { later } from '../runtime/element/owned.ts';
import { elementOfNode } from '../runtime/lookups.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { when, type Look } from '../ui/class-words.ts';
import { make } from '../ui/make.ts';
import { reachClicks, reachLink } from '../ui/reach.ts';
import { applyLook, retagged, upgraded } from './helper.ts';
import { barOf, type Place } from './place.ts';
import { styled } from './plain.ts';

/** The kinds of text that the kit knows: their page nodes and classes. */
const kinds: Partial<Record<string, [tag: string, className: string]>> = {
  title: ['span', 'mdl-layout-title'],
  spacer: ['div', 'mdl-layout-spacer'],
  icon: ['i', 'material-icons'],
  logo: ['span', 'mdl-logo'],
  heading: ['h1', 'mdl-mega-footer__heading'],
};

const text: Look<Properties, Place> = {
  styling: ['type', 'badge'],
  words: [({ type }) => kinds[type ?? '']?.[1], when('badge', 'mdl-badge')],
};

/** A piece of text, an icon, or the free space between others. */
export class MDText extends Element {
  declare badge?: Properties['badge'];

  override build(definition: WidgetDefinition): void {
    this.create(make(this.getTag(definition['type'] as string | undefined)), definition);
    upgraded(this);
  }
  override updateElement(set: PropertySet): void {
    this.purgeMyProp(set);
    if ('type' in set) retagged(this, this.getTag(set['type'] as string | undefined));
    if (applyLook(this, set, text) && this.badge) this.domObj.dataset['badge'] = String(this.badge);
    super.updateElement(set);
  }
  override attachEvents(names?: string[]): void {
    super.attachEvents(names);
    reachClicks(this.domObj, names);
  }
  override createChildren(): void {}

  /** The kind of page node for a type: the kit's own, or what the type names. */
  getTag(type?: string): string {
    return kinds[type ?? '']?.[0] ?? (type || 'span');
  }
}

const link: Look<LinkProperties, Place> = {
  words: [(_, { bar }) => (bar ? `mdl-${bar}__tab` : 'mdl-navigation__link')],
};

/** A link in the page's navigation, or a tab. */
export class MDLink extends styled(Element, link, 'a') {
  override build(definition: WidgetDefinition): void {
    super.build(definition);
    this.domObj.addEventListener('click', (event) => this.onPress(event));
  }
  override attachEvents(names?: string[]): void {
    super.attachEvents(names);
    reachLink(this.domObj, names);
  }

  /** Tells the widgets of a tab's panel that they show, which some have waited for. The kit hears of the press after this. */
  private onPress(event: Event): void {
    const address = this.domObj.getAttribute('href') || '#';
    if (!barOf(this.parent) || !address.startsWith('#')) return;
    const node = document.getElementById(address.slice(1));
    const panel = this.domObj.closest('.mdl-tabs, .mdl-layout')?.contains(node) && elementOfNode(node);
    if (!panel) return this.pressInVain(event);
    later(panel, 0, () => {
      panel.visibilityChanged(true);
      if (Client.mainFrame.isEditing()) panel.onResize(event);
    });
  }
  /** For a tab without a panel the kit would hide the others, and fail. One with an empty address it leaves alone. */
  private pressInVain(event: Event): void {
    const { domObj } = this;
    const address = domObj.getAttribute('href');
    event.preventDefault();
    domObj.setAttribute('href', '');
    later(this, 0, () => (address ? domObj.setAttribute('href', address) : domObj.removeAttribute('href')));
  }
}
publish({ MDText, MDLink });
