import type { MDLink as LinkProperties, MDText as Properties } from '../../shared/widgets/md/tabs.ts';
import { Element, type PropertySet, type WidgetDefinition } from '../runtime/element/element.ts';
import { Client, publish } from '../runtime/namespace.ts';
import { elementId } from '../runtime/page-ids.ts';
import { when, type Look } from '../ui/class-words.ts';
import { make } from '../ui/make.ts';
import { reachClicks } from '../ui/reach.ts';
import { applyLook, retagged, upgraded } from './helper.ts';
import { barOf, type Place } from './place.ts';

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
export class MDLink extends Element {
  override build(definition: WidgetDefinition): void {
    this.create(make('a'), definition);
    upgraded(this);
    if (Client.mainFrame.isEditing()) this.domObj.addEventListener('click', (event) => this.fitPanel(event));
  }
  override updateElement(set: PropertySet): void {
    applyLook(this, set, link);
    super.updateElement(set);
  }
  override attachEvents(names?: string[]): void {
    super.attachEvents(names);
    const isReached = barOf(this.parent) || this.domObj.hasAttribute('href');
    if (!isReached) reachClicks(this.domObj, names);
  }

  /** While a screen is designed, the panel that a tab shows arranges what it holds anew. */
  private fitPanel(event: Event): void {
    const address = this.domObj.getAttribute('href') ?? '';
    if (!barOf(this.parent) || !address.includes('#')) return;
    const id = elementId(address.slice(address.indexOf('#') + 1));
    (Client.eleMap[id] as unknown as Element | undefined)?.onResize(event);
  }
}
publish({ MDText, MDLink });
